import { toast } from "sonner";
import { ulmeraOrNull } from "@/client/current-client";
import { translate } from "@/i18n/i18n";
import { SyncPhase } from "@/wire/phases";
import { findByHandle } from "../links/open-link";
import { callTimelineOf, openRouteTarget } from "../links/route-target";
import { waitForCallOf, waitForChat } from "../links/wait-for-row";
import {
  closeHub,
  navigationState,
  openForumTopics,
  showChatList,
} from "../navigation/navigation-state";
import { closeUserPeek, userPeek } from "../navigation/peeks";
import {
  closeRightPanel,
  openCallChatPanel,
  openInfoPanel,
  openPinnedPanel,
  openScheduledPanel,
  openThreadPanel,
  rightPanel,
} from "../navigation/right-panel";
import { openHub, selectChat } from "../navigation/select-chat";
import { addressDialogs } from "./address-dialogs";
import {
  type AppLocation,
  CHAT_LIST_PATH,
  locationPath,
  parseAppLocation,
  splitUrl,
} from "./app-location";
import { isHandleShown, locationBaseFromState } from "./read-location";

async function applyLocationBase({ base, jump }: AppLocation): Promise<void> {
  const { selectedChatId, isHubOpen } = navigationState.get();
  const hasPeek = userPeek.get() !== null;
  switch (base.kind) {
    case "hub":
      if (isHubOpen && selectedChatId === null && !hasPeek) return;
      openHub();
      return;
    case "list":
      closeUserPeek();
      if (selectedChatId !== null) selectChat(null);
      closeHub();
      return;
    case "chat":
      if (jump) await openRouteTarget({ kind: "message", chatId: base.chatId, ...jump });
      else if (selectedChatId !== base.chatId || hasPeek) selectChat(base.chatId);
      return;
    case "handle":
      if (!isHandleShown(base.handle)) await openHandle(base.handle);
  }
}

let searches = 0;

/** Opens the person or chat of a handle, unless the user didn't wait and has gone elsewhere. */
async function openHandle(handle: string): Promise<void> {
  const search = ++searches;
  const place = locationPath(locationBaseFromState());
  const isWanted = () => search === searches && place === locationPath(locationBaseFromState());
  const open = await findByHandle(handle);
  if (!isWanted()) return;
  if (open) open();
  else if (isLive()) toast.error(translate("ulmera.left.joinLink.invalid"));
  else onceLive(() => isWanted() && void openHandle(handle));
}

const isLive = () => ulmeraOrNull()?.stores.connection.get().sync === SyncPhase.Live;

/** Not a promise: nothing may wait for a line that perhaps never comes. */
function onceLive(run: () => void): void {
  const stop = ulmeraOrNull()?.stores.connection.listen(() => {
    if (!isLive()) return;
    stop?.();
    run();
  });
}

function applyForum(forumId: string | undefined): void {
  const shownId = navigationState.get().forumId ?? undefined;
  if (forumId === shownId) return;
  if (forumId) openForumTopics(forumId);
  else showChatList();
}

async function openCallChat(chatId: string): Promise<void> {
  const chat = await waitForChat(chatId);
  if (!chat || !(await waitForCallOf(chat))) return;
  const timelineId = callTimelineOf(chat);
  const isStillHere = navigationState.get().selectedChatId === chatId;
  if (timelineId !== null && isStillHere) openCallChatPanel(chatId, timelineId, null);
}

async function applyLocationPanel(chatId: string, panel: AppLocation["panel"]): Promise<void> {
  const current = rightPanel.get();
  const shown = current?.chatId === chatId ? current : null;
  if (!panel) {
    if (current) closeRightPanel();
    return;
  }
  switch (panel.kind) {
    case "thread": {
      const isSame = shown?.kind === "thread" && shown.rootMsgId === panel.rootMsgId;
      if (!isSame) openThreadPanel(chatId, panel.rootMsgId);
      return;
    }
    case "info": {
      const isSame = shown?.kind === "info" && shown.tab === panel.tab;
      if (!isSame) openInfoPanel(chatId, panel.tab);
      return;
    }
    case "pinned":
      if (shown?.kind !== "pinned") openPinnedPanel(chatId);
      return;
    case "scheduled":
      if (shown?.kind !== "scheduled") openScheduledPanel(chatId);
      return;
    case "callChat":
      if (shown?.kind !== "callChat") await openCallChat(chatId);
  }
}

function applyLocationOverlays({ dialogs }: AppLocation): void {
  for (const dialog of addressDialogs()) {
    const wanted = dialogs[dialog.key] ?? null;
    if (wanted === dialog.read()) continue;
    if (wanted === null) dialog.close();
    else dialog.apply(wanted);
  }
}

/**
 * Called before anything is drawn, for an address that leads to the list: else the first page, where
 * everybody begins, would stand over it on a phone and slide away.
 */
export function beginAtAddress(url: string): void {
  const [path, search] = splitUrl(url);
  if (path !== CHAT_LIST_PATH) return;
  closeHub();
  applyForum(parseAppLocation(path, search)?.forumId);
}

const hubAlone: AppLocation = { base: { kind: "hub" }, dialogs: {} };

/** Shows what an address says. Resolves when everything stands there that can be had. */
export async function applyAppLocation(url: string): Promise<void> {
  const location = parseAppLocation(...splitUrl(url)) ?? hubAlone;
  const { base, panel, jump } = location;
  // Nothing here waits for what comes before: by then the user may have opened something themselves.
  const opening = [applyLocationBase(location)];
  applyForum(location.forumId);
  if (base.kind === "chat" && !jump) opening.push(applyLocationPanel(base.chatId, panel));
  // Last, because an event that is gone opens a panel in its place.
  applyLocationOverlays(location);
  await Promise.all(opening);
}
