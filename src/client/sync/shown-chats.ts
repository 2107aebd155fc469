import { uuidToString } from "@/schema/ids";
import { keepTrying } from "../keep-trying";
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

  /** After a new beginning or a time without a line, as long as this stream is open. */
  restore(isOpen: () => boolean): void {
    const { chats } = this.#context.world.tables;
    for (const chatId of this.#shownIds().filter((id) => chats.has(id))) {
      void this.#restore(chatId, isOpen);
    }
  }

  async #restore(chatId: string, isOpen: () => boolean): Promise<void> {
    const { world, hooks } = this.#context;
    const { chats, windows } = world.tables;
    const isOpened = await keepTrying(
      () => this.#streams.openChat(chatId),
      () => isOpen() && chats.has(chatId) && this.#shownIds().includes(chatId),
    );
    const timelineId = uuidToString(chats.get(chatId)?.timelineId);
    if (isOpened && timelineId !== null && !windows.has(timelineId)) {
      hooks.onTimelineRecovered?.(timelineId);
    }
  }

  timelineRecovered(timelineId: string): void {
    const { world, hooks } = this.#context;
    const chatIds = [...world.tables.chats.keys()].filter((chatId) =>
      this.#streams.timelinesOf(chatId).includes(timelineId),
    );
    // A guest, and whoever looks at a public chat, follows a timeline without being in its chat.
    const isShown = chatIds.length === 0 || chatIds.some((id) => this.#shownIds().includes(id));
    if (isShown) hooks.onTimelineRecovered?.(timelineId);
  }
}
