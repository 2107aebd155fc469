import type { Reaction } from "@proto/ulmera/v1/domain/timeline_pb";
import { OwnChanges } from "./own-changes";
import { withEntry } from "./timeline-window";
import type { World } from "./world";

export const reactionKey = (timelineId: string, msgId: bigint): string => `${timelineId}:${msgId}`;

export function fromReactionKey(key: string): { timelineId: string; msgId: bigint } {
  const colon = key.lastIndexOf(":");
  return { timelineId: key.slice(0, colon), msgId: BigInt(key.slice(colon + 1)) };
}

/** Whoever took back their last emoji has no reaction any more. */
export const reactionRow = (reaction: Reaction): Reaction | undefined =>
  reaction.emojis.length > 0 ? reaction : undefined;

/** The user's own reactions, by `reactionKey`, as the windows show them. */
export const ownReactions = ({
  tables: { windows },
  selfId,
}: Pick<World, "tables" | "selfId">): OwnChanges<Reaction> =>
  new OwnChanges({
    read(key) {
      const { timelineId, msgId } = fromReactionKey(key);
      return windows.get(timelineId)?.reactions.get(`${msgId}:${selfId.get()}`);
    },
    write(ownKey, row) {
      const { timelineId, msgId } = fromReactionKey(ownKey);
      const window = windows.get(timelineId);
      const key = `${msgId}:${selfId.get()}`;
      if (window) windows.setKey(timelineId, withEntry(window, "reactions", key, row));
    },
  });
