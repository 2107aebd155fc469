import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";

/** What readers see as a web address in running text. */
const plainAddress = /(?:https?:\/\/|www\.)[^\s<]+/gi;

/** Takes off the signs of the sentence around; a closing bracket only when none was opened. */
function withoutSigns(address: string): string {
  const signs = address.includes("(") ? ".,;:!?\"'»”" : ".,;:!?\"'»”)";
  let end = address.length;
  while (end > 0 && signs.includes(address.charAt(end - 1))) end--;
  return address.slice(0, end);
}

function absolute(address: string): string | null {
  const withScheme = /^https?:\/\//i.test(address) ? address : `https://${address}`;
  return URL.canParse(withScheme) ? new URL(withScheme).href : null;
}

/** The first web address that a text shows or that lies behind some of its words. */
export function firstLink(text: FormattedText | undefined): string | null {
  if (!text) return null;
  const shown = Array.from(text.text.matchAll(plainAddress), ({ 0: address, index }) => ({
    offset: index,
    url: absolute(withoutSigns(address)),
  }));
  const behindWords = text.entities.flatMap(({ kind, offset }) =>
    kind.case === "textUrl" && /^(https?:\/\/|www\.)/i.test(kind.value.url)
      ? [{ offset, url: absolute(kind.value.url) }]
      : [],
  );
  const found = [...shown, ...behindWords].filter(({ url }) => url !== null);
  return found.sort((a, b) => a.offset - b.offset)[0]?.url ?? null;
}

/** An address as a card names it: without scheme and needless signs, in readable letters. */
export function displayUrl(url: string): string {
  const { host, pathname } = new URL(url);
  const plain = `${host.replace(/^www\./, "")}${pathname === "/" ? "" : pathname}`;
  try {
    return decodeURI(plain);
  } catch {
    return plain; // A lone "%" belongs to some addresses.
  }
}

/** The paths of links to people, chats, invites and calls of the app itself. */
const sharePath = /^\/(?:@\w+|\+[\w-]+|join\/[\w-]+|call\/[\w-]+)\/?$/;

/** Whether an address leads into the app, which is reached at `origin`. */
export function isShareLink(url: string, origin: string): boolean {
  const { host, pathname, hash } = new URL(url);
  if (!origin || host !== new URL(origin).host) return false;
  return sharePath.test(hash.startsWith("#/") ? hash.slice(1) : pathname);
}
