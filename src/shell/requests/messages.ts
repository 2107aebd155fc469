import { createRequest } from "./request";

/** Asks where these messages are to go. */
export const openForward = createRequest<{
  readonly timelineId: string;
  readonly msgIds: readonly bigint[];
  /** They are on their way. */
  readonly afterForward?: () => void;
}>();
