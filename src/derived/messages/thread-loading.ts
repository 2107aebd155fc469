import { TableStore } from "@/lib/store/table-store";

export const threadKey = (timelineId: string, rootMsgId: bigint): string =>
  `${timelineId}:${rootMsgId}`;

/** By `threadKey`: the replies are on their way. */
export const threadLoading = new TableStore<boolean>();
