import type { Brings } from "@/shell/brings";
import { chatColumnSlot } from "@/shell/slots/chat-column";
import { loadNextChat } from "./load-next-chat";
import { ChatColumn, prepareColumn } from "./loaded-parts";
import { startSelectedChatWatcher } from "./opening";
import { startPinnedWatcher } from "./pins";
import { loadWriters } from "./writers";

export const brings: Brings = {
  offers: [() => chatColumnSlot.fill(ChatColumn)],
  work: [startSelectedChatWatcher, loadWriters, startPinnedWatcher, loadNextChat, prepareColumn],
};
