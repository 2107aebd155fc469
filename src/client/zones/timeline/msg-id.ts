/** Message ids come from addresses and stored keys too. */
export type MsgId = bigint | number | string;

export const toMsgId = (msgId: MsgId): bigint => BigInt(msgId);

export const toOptionalMsgId = (msgId: MsgId | undefined): bigint | undefined =>
  msgId === undefined ? undefined : toMsgId(msgId);
