/*
 * Gathers what this folder gives the app: the column that fills the chat slot, and the background
 * work that follows the selected chat or prepares the next one.
 */
import type { Brings } from "@/shell/brings";
import { chatColumnSlot } from "@/shell/slots/chat-column";
import { holdNewCount } from "./hold-new-count";
import { loadNextChat } from "./load-next-chat";
import { ChatColumn, prepareColumn } from "./loaded-parts";
import { startSelectedChatWatcher } from "./opening";
import { startPinnedWatcher } from "./pins";

export const brings: Brings = {
  offers: [() => chatColumnSlot.fill(ChatColumn)],
  work: [startSelectedChatWatcher, startPinnedWatcher, loadNextChat, holdNewCount, prepareColumn],
};
