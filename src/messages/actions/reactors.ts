import { ulmera } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import type { MessageKey } from "./readers";

/** Everybody who reacted to a message with this emoji, the latest first. */
export function reactorsOf({ timelineId, msgId }: MessageKey, emoji: string): readonly string[] {
  const reactions = ulmera().stores.windows.get(timelineId)?.reactions.values() ?? [];
  return [...reactions]
    .filter((reaction) => reaction.msgId === msgId && reaction.emojis.includes(emoji))
    .sort((a, b) => Number(b.updatedAtMs - a.updatedAtMs))
    .flatMap(({ userId }) => uuidToString(userId) ?? []);
}
