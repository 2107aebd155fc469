/*
 * Turns the text of a path link into a step in the app: the match gives an id and named parts, the
 * id picks an action from a shared table, and the action gets the parts. Links into a chat go
 * through one wrapper, which finds the chat by its handle, shows it and then goes on to a panel or
 * message. An action counts as done unless it answers false, at once or through a promise.
 */
import { ulmeraOrNull } from "@/client/current-client";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { matchPathLink, type PathLinkId } from "@/text/path-links";
import { percentDecoded } from "@/text/share-links";
import { requestJump } from "../navigation/jump-request";
import {
  CREATE_KINDS,
  openForumTopics,
  openPeerSettings,
  selectFolder,
  setCreatePeerOpen,
  setLeftContent,
  setSearchQuery,
  setSettingsOpen,
} from "../navigation/navigation-state";
import { openInfoPanel, openPinnedPanel, openScheduledPanel } from "../navigation/right-panel";
import { openHub } from "../navigation/select-chat";
import { openAddressDialog } from "../routes/address-dialogs";
import { navigateToHandle, resolveHandleChat } from "./open-link";

/** The named parts of a path link; which ones there are follows from its pattern. */
type Params = Readonly<Record<string, string>>;
/** Only the answer false says that the link led nowhere. */
type PathLinkAction = (params: Params) => unknown;

function showFolder(folderId: string): void {
  setLeftContent("chats");
  selectFolder(folderId);
}

function search({ query = "" }: Params): void {
  setLeftContent("search");
  // Where decoding gives nothing, the raw text is searched for.
  setSearchQuery(percentDecoded(query) ?? query);
}

function openOwnProfile(): boolean {
  const selfId = ulmeraOrNull()?.stores.selfId.get();
  if (!selfId) return false;
  openProfilePeek(selfId);
  return true;
}

/** Shows the chat of a handle and goes on there. */
const inChat =
  (goOn: (chatId: string, params: Params) => void): PathLinkAction =>
  async (params) => {
    const { handle = "" } = params;
    const chatId = await resolveHandleChat(handle);
    // A person's handle has no chat id, so it ends here before anything on the screen changes. The
    // second check keeps goOn from running for a chat that didn't open.
    if (chatId === null || !(await navigateToHandle(handle))) return false;
    goOn(chatId, params);
  };

const actions: Partial<Record<PathLinkId, PathLinkAction>> = {
  hub: openHub,
  "hub.news"() {
    openHub();
    openAddressDialog("newsList");
  },
  chats() {
    openHub();
    setLeftContent("chats");
  },
  search,
  "folder.archive": () => showFolder("archive"),
  "folder.contacts": () => showFolder("contacts"),
  settings: ({ section }) => setSettingsOpen(true, section),
  // An unknown kind becomes undefined, and creation still opens.
  new: ({ kind }) =>
    setCreatePeerOpen(
      true,
      CREATE_KINDS.find((known) => known === kind),
    ),
  me: openOwnProfile,
  user: ({ handle = "" }) => navigateToHandle(handle),
  chat: inChat(() => {}),
  "chat.info": inChat((chatId) => openInfoPanel(chatId)),
  "chat.events": inChat((chatId) => openInfoPanel(chatId, "events")),
  "chat.pinned": inChat((chatId) => openPinnedPanel(chatId)),
  "chat.scheduled": inChat(openScheduledPanel),
  "chat.settings": inChat(openPeerSettings),
  "chat.topics": inChat(openForumTopics),
  "chat.message": inChat((_, { msg = "" }) => requestJump(BigInt(msg))),
};

/** A room adds what only it can open. */
export function addPathLinkAction(id: PathLinkId, action: PathLinkAction): void {
  // Replaces an action already there; without one, runPathLink answers false for the id.
  actions[id] = action;
}

/** Goes where a path link leads; false when it leads nowhere. */
export async function runPathLink(text: string): Promise<boolean> {
  const link = matchPathLink(text);
  const action = link && actions[link.id];
  // The await lets a late false count too. A missing own id makes "me" false, while "chats" gives
  // undefined, hence true.
  return action ? (await action(link.params)) !== false : false;
}
