import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { charactersOf } from "./characters";

const MAX_EMOJI = 7;

/** How many emoji a message consists of when it holds nothing else; 0 for every other message. */
export function emojiOnlyCount({ text, fileIds }: Message): number {
  if (!text || text.entities.length > 0 || fileIds.length > 0) return 0;
  let count = 0;
  for (const character of charactersOf(text.text.trim())) {
    if (count === MAX_EMOJI || !/\p{Extended_Pictographic}/u.test(character)) return 0;
    count++;
  }
  return count;
}

/** How much larger than text the emoji of such a message are drawn, in rem. */
export function emojiScale(count: number): number {
  return count <= 1 ? 7 : Math.min(7.5 - 0.75 * count, 5.625);
}
