import type { TableStore } from "@/lib/store/table-store";
import type { ValueStore } from "@/lib/store/value-store";
import type { SyncPhase } from "@/wire/phases";
import type { PendingMessage } from "../queue/pending-message";
import type { TimelineWindow } from "../world/timeline-window";
import type { World } from "../world/world";
import { worldTableNames } from "../world/world-tables";
import { deserializeError, type SerializedError, serializeError } from "./copied-errors";

export type MirroredTable = {
  store: TableStore<unknown>;
  /** Makes a row what a channel can carry. */
  pack(row: unknown): unknown;
  unpack(packed: unknown): unknown;
};

/** What all tabs of a user show alike, by name. */
export type MirroredStores = {
  tables: ReadonlyMap<string, MirroredTable>;
  values: ReadonlyMap<string, ValueStore<unknown>>;
};

/**
 * What screens show of the master's engine and queue. They have to be stores of their own: in another
 * tab nothing may take the copies for its own work.
 */
export type ShownWork = {
  syncPhase: ValueStore<SyncPhase>;
  pendingMessages: TableStore<PendingMessage>;
  pendingIdsByTimeline: TableStore<readonly string[]>;
};

type Packing = Pick<MirroredTable, "pack" | "unpack">;

const asItIs: Packing = { pack: (row) => row, unpack: (row) => row };

/** The messages in view are those of a slice, not further ones. */
const packedWindows: Packing = {
  pack(row) {
    const { messages: _, ...window } = row as TimelineWindow;
    return window;
  },
  unpack(packed) {
    const window = packed as Omit<TimelineWindow, "messages">;
    return { ...window, messages: window.slices[window.active]?.messages ?? [] };
  },
};

const packedMessages: Packing = {
  pack(row) {
    const { error, ...message } = row as PendingMessage;
    return { ...message, error: error && serializeError(error) };
  },
  unpack(packed) {
    const { error, ...message } = packed as { error: SerializedError | null };
    return { ...message, error: error && deserializeError(error) };
  },
};

/** The world, the work, and whatever else the master of tomorrow has to know. */
export function mirroredStores(
  world: World,
  work: ShownWork,
  more: Readonly<Record<string, object>> = {},
): MirroredStores {
  const table = (store: unknown, packing = asItIs): MirroredTable => ({
    store: store as TableStore<unknown>,
    ...packing,
  });
  const { selfId, settings, notificationState, connection, newsUnread, loadedLists } = world;
  const { stateNeed } = world;
  const values = {
    selfId,
    settings,
    notificationState,
    connection,
    newsUnread,
    loadedLists,
    stateNeed,
  };
  return {
    tables: new Map([
      ...worldTableNames.map((name) => [name, table(world.tables[name])] as const),
      ["windows", table(world.tables.windows, packedWindows)],
      ["pendingMessages", table(work.pendingMessages, packedMessages)],
      ["pendingIdsByTimeline", table(work.pendingIdsByTimeline)],
      ["membersCountedTo", table(world.membersCountedTo)],
      ["draftWords", table(world.tables.drafts.own.words)],
      ["readStateWords", table(world.tables.readStates.own.words)],
      ["reactionWords", table(world.ownReactions.words)],
      ...Object.entries(more).map(([name, store]) => [name, table(store)] as const),
    ]),
    values: new Map(
      Object.entries({ ...values, syncPhase: work.syncPhase }) as [string, ValueStore<unknown>][],
    ),
  };
}
