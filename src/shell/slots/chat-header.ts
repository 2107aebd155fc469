import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { SlotPlace } from "./slot";

type Props = { readonly chat: Chat };

/** The next event of the chat, and one that runs, as a strip under its header. */
export const chatEventBannerSlot = new SlotPlace<Props>();
/** Begins a call, among the header's buttons. */
export const chatCallButtonSlot = new SlotPlace<Props>();
