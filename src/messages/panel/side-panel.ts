/*
 * Turns the state of the right panel into loads. Each change of the panel, or of its chat, is
 * reduced to a key and a load function, and the load runs when the key differs from the last one.
 * A timeline window that vanishes and returns empties that key, so the same content is loaded
 * again. Members are loaded apart from this, for the active call and for the chat whose peer
 * settings are open.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { ClientWork } from "@/client/tasks/client-work";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { ensureParticipantsLoaded } from "@/derived/chats/participants";
import { sharedContentStore } from "@/derived/messages/shared-content";
import { threadListStore } from "@/derived/messages/thread-list";
import { uuidToString } from "@/schema/ids";
import { infoTabs } from "@/shell/info-tabs";
import { peerSettingsChatIdAtom } from "@/shell/navigation/navigation-state";
import { shownChat } from "@/shell/navigation/peeks";
import { type RightPanel, rightPanel } from "@/shell/navigation/right-panel";
import { defaultInfoTab } from "./default-tab";
import { createThreadLoader } from "./thread-loader";

type PanelContent = {
  /** The same for panels that need the same. */
  key: string;
  load(): void;
};

/** Loads what the panel beside a chat shows, and the members of chats that need them. */
export const watchSidePanel: ClientWork = (client) => {
  const { stores, timeline } = client;
  const threads = createThreadLoader(client);
  // Empty when nothing counts as loaded. It is shared by `follow` and `followHistory`.
  let lastKey = "";

  const callChatOf = (chat: Chat): PanelContent | null => {
    const call = stores.calls.get(uuidToString(chat.callId) ?? "");
    const timelineId = uuidToString(call?.timelineId);
    if (timelineId === null) return null;
    const open = () => void timeline.open(timelineId).catch(() => {});
    return { key: `callChat:${timelineId}`, load: open };
  };
  /** Null when it can't be loaded yet. */
  const contentOf = (panel: RightPanel): PanelContent | null => {
    const { chatId } = panel;
    const chat = shownChat(chatId);
    const timelineId = uuidToString(chat?.timelineId);
    if (!chat || timelineId === null) return null;
    if (panel.kind === "callChat") return callChatOf(chat);
    if (panel.kind === "thread") return threads.contentOf(timelineId, panel.rootMsgId);
    // A tab named by the panel wins over the default. Both give the same key when they are the
    // same tab, so naming the default one loads nothing twice.
    const tab =
      (panel.kind === "info" && panel.tab) || defaultInfoTab(chat, stores.chats.has(chatId));
    const load = () =>
      infoTabs
        .get()
        .find(({ id }) => id === tab)
        ?.load?.(client, chatId);
    return { key: `info:${chatId}:${tab}`, load };
  };
  const follow = () => {
    const panel = rightPanel.get();
    if (!panel || panel.kind === "pinned" || panel.kind === "scheduled") {
      lastKey = "";
      return;
    }
    // With no content the last key stays, and a later change of the chat tries again. The key is
    // set before the load, so a failed load isn't repeated while the panel stays as it is.
    const content = contentOf(panel);
    if (!content || content.key === lastKey) return;
    lastKey = content.key;
    content.load();
  };
  let hasLostHistory = false;
  /** After a long absence the service has forgotten what happened: the history begins anew, and so does this. */
  const followHistory = (changed?: string) => {
    const timelineId = uuidToString(shownChat(rightPanel.get()?.chatId ?? null)?.timelineId);
    // A change without a key counts as one of the shown timeline.
    if (timelineId === null || (changed ?? timelineId) !== timelineId) return;
    const isLost = !stores.windows.has(timelineId);
    if (hasLostHistory && !isLost) {
      lastKey = "";
      follow();
    }
    hasLostHistory = isLost;
  };
  const loadMembersOf = (chatId: string | null | undefined) => {
    if (chatId) void ensureParticipantsLoaded(client, chatId);
  };

  // Run once by hand for a call that is already there; the listener below takes the later ones.
  const loadMembersOfCall = () => loadMembersOf(activeCallSessionStore.get()?.chatId);
  loadMembersOfCall();

  const stops = [
    rightPanel.subscribe(follow),
    stores.chats.listen((changed) => {
      if (changed === undefined || changed === rightPanel.get()?.chatId) follow();
    }),
    stores.windows.listen(followHistory),
    peerSettingsChatIdAtom.subscribe(loadMembersOf),
    activeCallSessionStore.listen(loadMembersOfCall),
  ];
  // Listeners go first, so that no change made while clearing starts another load.
  return () => {
    for (const stop of stops) stop();
    threads.stop();
    // Nobody sees what the one before them has loaded.
    sharedContentStore.clear();
    threadListStore.clear();
  };
};
