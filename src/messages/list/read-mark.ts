/** What decides how far the user has read. */
export type ReadFacts = {
  /** The highest message that was in view. */
  readonly seenId: bigint;
  /** The chat's newest message, also when it isn't shown, while the end of the chat is in view. */
  readonly tailId: bigint | null;
  /** What was reported from here, and what is known to be read, perhaps elsewhere. */
  readonly reportedId: bigint;
  readonly lastReadMsgId: bigint;
};

/** The message to report as read; null when there is nothing new to say. */
export function readMark({ seenId, tailId, ...known }: ReadFacts): bigint | null {
  const readId = tailId !== null && tailId > seenId ? tailId : seenId;
  return readId > known.reportedId && readId > known.lastReadMsgId ? readId : null;
}
