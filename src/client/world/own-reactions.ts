import type { Reaction } from "@proto/ulmera/v1/domain/timeline_pb";
import { OwnChanges } from "./own-changes";
import type { World } from "./world";

export const reactionKey = (timelineId: string, msgId: bigint): string => `${timelineId}:${msgId}`;

export function fromReactionKey(key: string): { timelineId: string; msgId: bigint } {
  const colon = key.lastIndexOf(":");
  return { timelineId: key.slice(0, colon), msgId: BigInt(key.slice(colon + 1)) };
}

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
    write(key, row) {
      const { timelineId, msgId } = fromReactionKey(key);
      const window = windows.get(timelineId);
      const entry = `${msgId}:${selfId.get()}`;
      if (!window || window.reactions.get(entry) === row) return;
      const reactions = new Map(window.reactions);
      if (row) reactions.set(entry, row);
      else reactions.delete(entry);
      windows.setKey(timelineId, { ...window, reactions });
    },
  });
