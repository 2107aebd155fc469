import type { Brings } from "@/shell/brings";
import { prepareColumn } from "./loaded-parts";
import { startSelectedChatWatcher } from "./opening";
import { startPinnedWatcher } from "./pins";

export { ChatColumn } from "./loaded-parts";
export { MiddleColumn } from "./MiddleColumn";

export const brings: Brings = {
  work: [startSelectedChatWatcher, startPinnedWatcher, prepareColumn],
};
