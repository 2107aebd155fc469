/** The key of what belongs to one message, in tables that hold many timelines. */
export const messageKey = (timelineId: string, msgId: bigint): string => `${timelineId}:${msgId}`;

export function fromMessageKey(key: string): { timelineId: string; msgId: bigint } {
  const colon = key.lastIndexOf(":");
  return { timelineId: key.slice(0, colon), msgId: BigInt(key.slice(colon + 1)) };
}
