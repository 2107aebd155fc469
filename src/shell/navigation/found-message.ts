import { ValueStore } from "@/lib/store/value-store";

/** The message that a search led to, and what was searched for: its words are marked there. */
export const foundMessage = new ValueStore<{
  readonly timelineId: string;
  readonly msgId: bigint;
  readonly query: string;
} | null>(null);
