import { appConfig } from "@/lib/app-config";
import type { Maybe } from "./records";

/** What a share link opens: a person or chat, an invitation, or a call. */
export type JoinLinkTarget =
  | { kind: "handle"; handle: string }
  | { kind: "secret"; secret: string }
  | { kind: "call"; secret: string };

const SCHEME = "ulmera://";
const LINK_HANDLE_PATTERN = "[A-Za-z][A-Za-z0-9_]{2,31}";
const LINK_SECRET_PATTERN = "[A-Za-z0-9_-]+";

const handlePath = new RegExp(`^/@(${LINK_HANDLE_PATTERN})/?$`);
/** "/join/" is the older form. */
const secretPath = new RegExp(`^/(?:\\+|join/)(${LINK_SECRET_PATTERN})/?$`);
const callPath = new RegExp(`^/call/(${LINK_SECRET_PATTERN})/?$`);
const bareSecret = new RegExp(`^${LINK_SECRET_PATTERN}$`);
const linkInText = /(?:https?|ulmera):\/\/[^\s<>"']+/gi;

const webBase = () => appConfig.web.baseUrl.replace(/\/+$/, "");

/** The address of a share link; null in a build that doesn't know where it is on the web. */
const shareLink = (path: string) => (webBase() ? webBase() + path : null);

export function handleLink(handle: Maybe<string>): string | null {
  return handle ? shareLink(`/@${handle}`) : null;
}

export function inviteLink(secret: string): string | null {
  return shareLink(`/+${secret}`);
}

export function callLink(secret: string): string | null {
  return shareLink(`/call/${secret}`);
}

/** An address that leads to the web. Safari has learned `URL.canParse` only with 17. */
export function webUrl(text: string): URL | null {
  try {
    const url = new URL(text);
    return /^https?:$/.test(url.protocol) ? url : null;
  } catch {
    return null;
  }
}

/** The address in its normal form when it leads to the web. */
export function httpUrlOrNull(text: string): string | null {
  return webUrl(text)?.href ?? null;
}

/** Null for text whose percent signs don't encode anything. */
export function percentDecoded(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

/** Where share links may point: the configured web address and the page's own. */
function allowedLinkOrigins(): (string | undefined)[] {
  return [webBase(), globalThis.location?.href ?? ""].map((address) => webUrl(address)?.origin);
}

export function parseLinkPath(path: string): JoinLinkTarget | null {
  const [, handle] = handlePath.exec(path) ?? [];
  if (handle) return { kind: "handle", handle };
  const [, secret] = secretPath.exec(path) ?? [];
  if (secret) return { kind: "secret", secret };
  const [, callSecret] = callPath.exec(path) ?? [];
  return callSecret ? { kind: "call", secret: callSecret } : null;
}

/** The path that a whole link names. Without a server in between, the route stands in the hash. */
function pathOfLink(link: string): string | null {
  if (link.toLowerCase().startsWith(SCHEME)) {
    return `/${link.slice(SCHEME.length).replace(/^\/+/, "")}`;
  }
  const url = webUrl(link);
  if (!url || !allowedLinkOrigins().includes(url.origin)) return null;
  return url.hash.startsWith("#/") ? url.hash.slice(1) : percentDecoded(url.pathname);
}

/** Reads what people paste: a link, "@handle", "+secret" or a bare secret. */
export function parseJoinLink(text: string): JoinLinkTarget | null {
  const link = text.trim();
  if (/^[A-Za-z][\w+.-]*:/.test(link)) return parseLinkPath(pathOfLink(link) ?? "");
  if (/^[@+]/.test(link)) return parseLinkPath(`/${link}`);
  return bareSecret.test(link) ? { kind: "secret", secret: link } : null;
}

/** The first share link in running text. */
export function findJoinLinkInText(text: string): JoinLinkTarget | null {
  for (const [link] of text.matchAll(linkInText)) {
    const target = parseJoinLink(link.replace(/[.,;:!?)]+$/, ""));
    if (target) return target;
  }
  return null;
}

/** The place in the app that a link from the operating system names. */
export function parseDeepLink(text: string): string | null {
  if (!text.startsWith(SCHEME)) return null;
  // More slashes would name another server.
  return text.slice(SCHEME.length).replace(/^\/*/, "/");
}
