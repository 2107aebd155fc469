import { clientValue } from "@/client/client-value";

export type ForwardRequest = {
  readonly timelineId: string;
  /** As whoever asks has them: in no order that counts. */
  readonly msgIds: readonly bigint[];
  readonly afterForward?: () => void;
};

/** The messages that the user is finding a place for; null while there are none. */
export const forwardRequest = clientValue<ForwardRequest | null>(null);

export const closeForward = (): void => forwardRequest.set(null);
