import type { MessageRow } from "./message-row";

/** Own words can be changed at any time; what others said, counted or made can't. */
export const isEditable = ({ isOwn, msgId, message, poll, todo }: MessageRow): boolean =>
  isOwn &&
  msgId > 0n &&
  !message.isDeleted &&
  !message.action &&
  !message.forward &&
  !poll &&
  !todo;
