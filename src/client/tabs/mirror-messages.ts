import type { MirroredStores } from "./mirrored-stores";
import type { Change } from "./row-changes";

/** By table: what became of each row; null when it is gone. */
export type TableChanges = Record<string, [key: string, change: Change | null][]>;

type Content = {
  /** The tab that sends. */
  from: string;
  tables: TableChanges;
  values: Record<string, unknown>;
};

export type MirrorMessage =
  /** A tab has become master, or stopped being it: whoever copies asks again. */
  | { kind: "call" }
  | { kind: "hello"; request: string }
  /** Answers one request, in several parts. */
  | ({ kind: "snapshot"; to: string; isLast: boolean } & Content)
  | ({ kind: "changes" } & Content);

export type MirrorOptions = {
  stores: MirroredStores;
  channel: BroadcastChannel;
  tabId: string;
  /** Called when the first part comes: from now on the rows are partly that master's. */
  onBegun?(): void;
  /** Called when this tab has everything that the master has. */
  onCopied?(): void;
};
