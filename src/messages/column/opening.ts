import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { isChatGone } from "@/client/errors/failure-meaning";
import type { ClientWork } from "@/client/tasks/client-work";
import { holdsMessage, type TimelineWindow } from "@/client/world/timeline-window";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { ensureRolesLoaded } from "@/derived/chats/participants";
import { derived } from "@/lib/store/derived";
import { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";
import { selectedChatIdAtom } from "@/shell/navigation/navigation-state";
import { shownChat } from "@/shell/navigation/peeks";
import { isWorthKeeping, listKey, savedScrollPosition } from "@/shell/navigation/scroll-positions";
import { UlmeraError } from "@/wire/ulmera-error";

/** By timeline: whether it is being opened with nothing to show yet. Absent before the first time. */
export const timelineOpening = new TableStore<boolean>();

/** By timeline: why the service doesn't show it to the user. */
export const timelineRefusals = new TableStore<UlmeraError>();

/** By timeline: ends when the service has said how it stands now, which may move the history shown. */
const openings = new Map<string, Promise<void>>();
export const whenOpened = async (timelineId: string): Promise<void> => openings.get(timelineId);

/** The timeline in the main column. A forum shows its topics instead of one. */
export const shownTimelineId = derived(() => {
  const chat = shownChat(selectedChatIdAtom.get());
  return chat && chat.kind !== ChatKind.FORUM ? uuidToString(chat.timelineId) : null;
});

/** The messages that others in view answer and that aren't loaded, in the order of their answers. */
export function missingReplyTargets(window: TimelineWindow | undefined): bigint[] {
  if (!window) return [];
  const missing = new Set<bigint>();
  for (const { reply } of window.messages) {
    const msgId = reply?.toMsgId;
    if (msgId && !window.slices.some((slice) => holdsMessage(slice, msgId))) missing.add(msgId);
  }
  return [...missing];
}

/** Opens the timeline of the selected chat, and loads what its messages answer. */
export const startSelectedChatWatcher: ClientWork = (client) => {
  const { stores, timeline } = client;
  let openedId: string | null = null;

  const loadReplyTargets = (timelineId: string) => {
    for (const msgId of missingReplyTargets(stores.windows.get(timelineId))) {
      void timeline.ensureAround(timelineId, msgId);
    }
  };
  const loadRoles = () => ensureRolesLoaded(client, selectedChatIdAtom.get() ?? "");
  const open = async (timelineId: string) => {
    const isEmpty = !stores.windows.get(timelineId)?.messages.length;
    if (isEmpty) timelineOpening.setKey(timelineId, true);
    const left = savedScrollPosition(listKey({ timelineId }));
    const preservePosition = !isEmpty && isWorthKeeping(left);
    const opening = timeline.open(timelineId, { preservePosition }).then(
      () => timelineRefusals.delKey(timelineId),
      (cause) => {
        const error = UlmeraError.from(cause);
        // Without a line there is what was seen last.
        if (isChatGone(error)) timelineRefusals.setKey(timelineId, error);
      },
    );
    openings.set(timelineId, opening);
    await opening;
    if (openings.get(timelineId) === opening) openings.delete(timelineId);
    if (isEmpty) timelineOpening.setKey(timelineId, false);
  };
  const follow = () => {
    const timelineId = shownTimelineId.get();
    if (timelineId === openedId) return;
    openedId = timelineId;
    if (timelineId === null) return;
    void open(timelineId);
    loadReplyTargets(timelineId);
    loadRoles();
  };
  const callTimelineId = () => {
    const call = stores.calls.get(activeCallSessionStore.get()?.callId ?? "");
    return uuidToString(call?.timelineId);
  };

  const stops = [
    shownTimelineId.listen(follow),
    stores.windows.listen((changedId) => {
      for (const timelineId of new Set([openedId, callTimelineId()])) {
        if (timelineId && (changedId ?? timelineId) === timelineId) loadReplyTargets(timelineId);
      }
    }),
  ];
  follow();
  return () => {
    for (const stop of stops) stop();
    timelineOpening.clear();
    timelineRefusals.clear();
  };
};
