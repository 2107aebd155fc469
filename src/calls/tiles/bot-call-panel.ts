/*
 * Searches the loaded windows of the given timelines for the latest call panel that a bot has sent
 * and not deleted, and returns it with its timeline.
 */
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { ulmera } from "@/client/current-client";
import { windowMessages } from "@/client/world/timeline-window";
import { isUuid } from "@/schema/ids";

export type BotCallPanelMatch = { readonly message: Message; readonly timelineId: string };

/** The newest controls that a bot offers in a call; the first timeline wins a tie. */
export function findBotCallPanelMessage(
  botId: string,
  timelineIds: readonly string[],
): BotCallPanelMatch | null {
  if (!botId) return null;
  const { windows } = ulmera().stores;
  const isPanel = ({ isCallPanel, isDeleted, components, senderUserId }: Message) =>
    isCallPanel && !isDeleted && components.length > 0 && isUuid(senderUserId, botId);
  let newest: BotCallPanelMatch | null = null;
  for (const timelineId of timelineIds) {
    const window = windows.get(timelineId);
    // A timeline without a window is passed over. Within a window the last match in its order is
    // taken; between timelines createdAtMs decides, so 700 replaces 400.
    const message = window && windowMessages(window).findLast(isPanel);
    if (message && (!newest || message.createdAtMs > newest.message.createdAtMs)) {
      newest = { message, timelineId };
    }
  }
  return newest;
}
