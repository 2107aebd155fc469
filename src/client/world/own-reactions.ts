/*
 * Connects the changes a user makes to their own reactions with the timeline windows that show
 * them. `OwnChanges` knows a reaction by timeline and message, while a window's map knows it by
 * message and user, so reads and writes translate the key.
 */
import type { Reaction } from "@proto/ulmera/v1/domain/timeline_pb";
import { fromMessageKey } from "./message-key";
import { OwnChanges } from "./own-changes";
import { type TimelineWindow, withEntry } from "./timeline-window";
import type { World } from "./world";

/** Whoever took back their last emoji has no reaction any more. */
export const reactionRow = (reaction: Reaction): Reaction | undefined =>
  reaction.emojis.length > 0 ? reaction : undefined;

/** The user's own reactions, by `messageKey`, as the windows show them. */
export const ownReactions = ({
  tables: { windows },
  selfId,
}: Pick<World, "tables" | "selfId">): OwnChanges<Reaction> =>
  new OwnChanges({
    read(key) {
      // The key "t:12" leads to the window of timeline t and there to the entry "12:" followed by
      // the user's id.
      const { timelineId, msgId } = fromMessageKey(key);
      return windows.get(timelineId)?.reactions.get(`${msgId}:${selfId.get()}`);
    },
    write(ownKey, row) {
      const { timelineId, msgId } = fromMessageKey(ownKey);
      const window = windows.get(timelineId);
      const key = `${msgId}:${selfId.get()}`;
      // Without a loaded window nothing is written, and none is begun for the sake of a reaction.
      if (window) windows.setKey(timelineId, withEntry(window, "reactions", key, row));
    },
  });

/** The window as the service knows it. */
export function withoutOwnReactions(
  { ownReactions: { words }, selfId }: Pick<World, "ownReactions" | "selfId">,
  timelineId: string,
  window: TimelineWindow,
): TimelineWindow {
  let said = window;
  for (const [key, { row }] of words.entries()) {
    const message = fromMessageKey(key);
    if (message.timelineId !== timelineId) continue;
    // Puts the service's word in place of the row shown; an undefined row takes the entry out.
    // `withEntry` copies, so the window passed in stays as it was.
    said = withEntry(said, "reactions", `${message.msgId}:${selfId.get()}`, row);
  }
  return said;
}
