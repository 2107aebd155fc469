import { isInviteSecret } from "../links/join-secret";
import { addressDialogKeys, addressDialogs } from "./address-dialogs";

/** What stands in the main column. */
export type LocationBase =
  | { readonly kind: "hub" }
  | { readonly kind: "list" }
  | { readonly kind: "chat"; readonly chatId: string }
  /** A person or a chat that the user has no chat with. */
  | { readonly kind: "handle"; readonly handle: string };

export type LocationPanel =
  | { readonly kind: "thread"; readonly rootMsgId: bigint }
  | { readonly kind: "info"; readonly tab?: string }
  | { readonly kind: "pinned" | "scheduled" | "callChat" };

/** Everything that the address of the signed-in app says. */
export type AppLocation = {
  readonly base: LocationBase;
  /** The forum whose topics the left column lists. */
  readonly forumId?: string;
  readonly panel?: LocationPanel;
  /** What the address says about each open dialog. */
  readonly dialogs: Readonly<Partial<Record<string, string>>>;
  /** Links lead to a message; the address never does. */
  readonly jump?: { readonly msgId: bigint; readonly timelineId?: string };
};

export const CHAT_LIST_PATH = "/chats";

const HANDLE_PATH_RE = /^@([A-Za-z]\w{2,31})$/;
const highestMsgId = 2n ** 64n - 1n;

function msgIdOf(text: string | null): bigint | undefined {
  const msgId = text && /^\d{1,20}$/.test(text) ? BigInt(text) : undefined;
  return msgId !== undefined && msgId <= highestMsgId ? msgId : undefined;
}

export function locationPath(base: LocationBase): string {
  switch (base.kind) {
    case "hub":
      return "/app";
    case "list":
      return CHAT_LIST_PATH;
    case "chat":
      return `/chat/${encodeURIComponent(base.chatId)}`;
    case "handle":
      return `/@${base.handle}`;
  }
}

function panelQuery(panel: LocationPanel): Record<string, string> {
  switch (panel.kind) {
    case "thread":
      return { thread: String(panel.rootMsgId) };
    case "callChat":
      return { panel: "call" };
    case "info":
      return panel.tab ? { panel: "info", tab: panel.tab } : { panel: "info" };
    default:
      return { panel: panel.kind };
  }
}

export function serializeAppLocation({ base, forumId, panel, dialogs }: AppLocation): string {
  const query = new URLSearchParams({
    ...(forumId && { forum: forumId }),
    ...(panel && panelQuery(panel)),
    ...dialogs,
  });
  // Empty values stand as bare keys: "/app?settings".
  const search = query.toString().replace(/=(?=&|$)/g, "");
  return search ? `${locationPath(base)}?${search}` : locationPath(base);
}

/** What a path names. Some lead to a dialog over the hub. */
function parsePath(path: string): Pick<AppLocation, "base" | "dialogs"> | null {
  const [first = "app", second, ...rest] = path
    .split("/")
    .filter((segment) => segment !== "")
    .map(decodeURIComponent);
  const hub = { kind: "hub" } as const;
  const over = (key: string, value = "") => ({ base: hub, dialogs: { [key]: value } });

  if (second !== undefined) {
    if (rest.length > 0) return null;
    if (first === "chat") return { base: { kind: "chat", chatId: second }, dialogs: {} };
    if (first === "join" && isInviteSecret(second)) return over("join", second);
    return first === "news" ? over("news", second) : null;
  }
  if (first === "app") return { base: hub, dialogs: {} };
  if (first === "chats") return { base: { kind: "list" }, dialogs: {} };
  if (first === "notifications") return over("notifications");
  if (first.startsWith("+") && isInviteSecret(first.slice(1))) return over("join", first.slice(1));
  const [, handle] = HANDLE_PATH_RE.exec(first) ?? [];
  return handle ? { base: { kind: "handle", handle }, dialogs: {} } : null;
}

function parsePanel(query: URLSearchParams): LocationPanel | undefined {
  const rootMsgId = msgIdOf(query.get("thread"));
  if (rootMsgId !== undefined) return { kind: "thread", rootMsgId };
  const kind = query.get("panel");
  if (kind === "call") return { kind: "callChat" };
  if (kind === "info") return { kind, tab: query.get("tab") || undefined };
  return kind === "pinned" || kind === "scheduled" ? { kind } : undefined;
}

function parseDialogs(query: URLSearchParams): AppLocation["dialogs"] {
  const named = addressDialogKeys().filter((key) => query.has(key));
  return Object.fromEntries(named.map((key) => [key, query.get(key) ?? ""]));
}

function parseJump(query: URLSearchParams): AppLocation["jump"] {
  const msgId = msgIdOf(query.get("msg"));
  return msgId === undefined ? undefined : { msgId, timelineId: query.get("tl") || undefined };
}

/** The path, and what stands behind the first "?" if there is one. */
export function splitUrl(url: string): readonly [path: string, search?: string] {
  const end = url.indexOf("?");
  return end < 0 ? [url] : [url.slice(0, end), url.slice(end + 1)];
}

/**
 * Reads an address; null when it is none of the signed-in app. Throws for a path whose percent
 * signs don't encode anything.
 */
export function parseAppLocation(path: string, search = ""): AppLocation | null {
  const place = parsePath(path);
  if (!place) return null;
  const query = new URLSearchParams(search);
  const isChat = place.base.kind === "chat";
  return {
    base: place.base,
    forumId: query.get("forum") || undefined,
    panel: isChat ? parsePanel(query) : undefined,
    dialogs: { ...place.dialogs, ...parseDialogs(query) },
    jump: isChat ? parseJump(query) : undefined,
  };
}

/** The same for all addresses that show one place, whatever tab or page is open there. */
export function canonicalAppUrl(url: string): string {
  const [path, search] = splitUrl(url);
  if (search === undefined) return url;
  const query = new URLSearchParams(search);
  query.delete("tab");
  for (const { key, hasPages } of addressDialogs()) {
    if (hasPages && query.has(key)) query.set(key, "");
  }
  return query.size > 0 ? `${path}?${query}` : path;
}

/** Whether a dialog that nobody comes back to has closed between two addresses. */
export function isPassed(url: string, next: string): boolean {
  const [before, after] = [url, next].map((one) => new URLSearchParams(splitUrl(one)[1]));
  return addressDialogs().some(
    ({ key, isPassing }) => isPassing && before?.has(key) && !after?.has(key),
  );
}
