import type { ClientWork } from "@/client/tasks/client-work";
import { readAtOnceId } from "@/derived/chats/read-at-once";
import { shownTimelineId } from "./opening";

/** Longer than it takes until a message that is seen counts as read. */
const longestMs = 600;

/** Counts what comes into the open chat only when it is still unread after a moment. */
export const holdNewCount: ClientWork = ({ stores: { readStates } }) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const hasUnread = () => {
    const { unreadCount = 0, unreadMentionsCount = 0 } =
      readStates.get(shownTimelineId.get() ?? "") ?? {};
    return unreadCount + unreadMentionsCount > 0;
  };
  let hadUnread = hasUnread();
  const release = () => {
    clearTimeout(timer);
    readAtOnceId.set(null);
  };
  const look = () => {
    const hasCome = !hadUnread && hasUnread();
    hadUnread = hasUnread();
    if (!hadUnread) release();
    if (!hasCome || !document.hasFocus()) return;
    readAtOnceId.set(shownTimelineId.get());
    timer = setTimeout(release, longestMs);
  };
  const stops = [
    readStates.listen((changedId) => {
      if (changedId === undefined || changedId === shownTimelineId.get()) look();
    }),
    // What waits in a chat that somebody turns to was counted before.
    shownTimelineId.listen(() => {
      release();
      hadUnread = hasUnread();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    release();
  };
};
