import { uuidToString } from "@/schema/ids";
import { coreLog } from "@/wire/core-logger";
import type { ChatStreams } from "./chat-streams";
import type { SyncContext } from "./context";

/**
 * Sees to it that chats on screen don't stay empty when their history is lost or couldn't be loaded
 * before: nobody opens a chat that is open. Other chats load when they are opened.
 */
export class ShownChats {
  readonly #context: SyncContext;
  readonly #streams: ChatStreams;
  readonly #shownIds: () => readonly string[];

  constructor(context: SyncContext, streams: ChatStreams, shownIds: () => readonly string[]) {
    this.#context = context;
    this.#streams = streams;
    this.#shownIds = shownIds;
  }

  /** After a new beginning or a time without a line. */
  restore(): void {
    const { world, hooks } = this.#context;
    const { chats, windows } = world.tables;
    for (const chatId of this.#shownIds().filter((id) => chats.has(id))) {
      this.#streams.openChat(chatId).then(
        () => {
          const timelineId = uuidToString(chats.get(chatId)?.timelineId);
          if (timelineId === null || windows.has(timelineId)) return;
          hooks.onTimelineRecovered?.(timelineId);
        },
        (error) => coreLog.warn("chat on screen can't be restored yet", chatId, error),
      );
    }
  }

  timelineRecovered(timelineId: string): void {
    const { world, hooks } = this.#context;
    const { chats, calls } = world.tables;
    const isShown = this.#shownIds().some((chatId) => {
      const chat = chats.get(chatId);
      const call = calls.get(uuidToString(chat?.callId) ?? "");
      return [chat?.timelineId, call?.timelineId].some((id) => uuidToString(id) === timelineId);
    });
    if (isShown) hooks.onTimelineRecovered?.(timelineId);
  }
}
