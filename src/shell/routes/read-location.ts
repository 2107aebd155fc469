/*
 * Derives an address from the stores that hold what is on the screen, and changes none of them.
 * The base is settled first, because a panel is reported only beside a base of kind "chat"; the
 * forum and the dialogs are read whatever the base is.
 */
import { navigationState } from "../navigation/navigation-state";
import { peekedChatFor, userPeek } from "../navigation/peeks";
import { rightPanel } from "../navigation/right-panel";
import { addressDialogs } from "./address-dialogs";
import type { AppLocation, LocationBase, LocationPanel } from "./app-location";

export function locationBaseFromState(): LocationBase {
  const peek = userPeek.get();
  // A peeked person goes before the selected chat. Without a handle there is no address for them,
  // so the list stands in.
  if (peek) {
    const { handle } = peek.user;
    return handle ? { kind: "handle", handle } : { kind: "list" };
  }
  const { selectedChatId, isHubOpen } = navigationState.get();
  if (selectedChatId === null) return { kind: isHubOpen ? "hub" : "list" };
  const handle = peekedChatFor(selectedChatId)?.handle;
  return handle ? { kind: "handle", handle } : { kind: "chat", chatId: selectedChatId };
}

function panelOf(chatId: string): LocationPanel | undefined {
  const panel = rightPanel.get();
  // A panel left over from another chat must not get into this chat's address.
  if (panel?.chatId !== chatId) return undefined;
  switch (panel.kind) {
    case "thread":
      return { kind: "thread", rootMsgId: panel.rootMsgId };
    case "info":
      return { kind: "info", tab: panel.tab };
    default:
      return { kind: panel.kind };
  }
}

/** What the address has to say now. */
export function readAppLocation(): AppLocation {
  const base = locationBaseFromState();
  return {
    base,
    forumId: navigationState.get().forumId ?? undefined,
    panel: base.kind === "chat" ? panelOf(base.chatId) : undefined,
    dialogs: Object.fromEntries(
      addressDialogs().flatMap((dialog) => {
        // Only null leaves the key out: settings that are open without a category still count as
        // open.
        const value = dialog.read();
        return value === null ? [] : [[dialog.key, value]];
      }),
    ),
  };
}

/**
 * A missing handle gives undefined, which equals no string, so having no preview never matches.
 */
const isSameHandle = (a: string | undefined, b: string) => a?.toLowerCase() === b.toLowerCase();

/** The person or chat with this handle is what the main column previews. */
export const isHandleShown = (handle: string): boolean =>
  isSameHandle(userPeek.get()?.user.handle, handle) ||
  isSameHandle(peekedChatFor(navigationState.get().selectedChatId)?.handle, handle);
