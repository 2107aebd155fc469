import { NotificationStateSchema } from "@proto/ulmera/v1/domain/notification_pb";
import { UserSettingsSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe, ValueStore } from "@/lib/store/value-store";
import { fromMessageKey } from "../world/message-key";
import type { OwnChanges } from "../world/own-changes";
import { withoutOwnReactions } from "../world/own-reactions";
import { OwnedTable } from "../world/owned-table";
import type { World } from "../world/world";
import { type WorldTableName, worldTableNames, worldTables } from "../world/world-tables";
import { type Codec, jsonCodec, protoCodec } from "./codecs";
import { windowCodec } from "./window-codec";
import { excerptOf } from "./window-excerpt";

/** A part of the world that has a store of its own in the cache. */
export type PersistedPart = {
  readonly name: string;
  keys(): Iterable<string>;
  /** Null when the row is gone. */
  encode(key: string): Uint8Array | null;
  /** Undefined for what isn't a part of the world. */
  decode(key: string, bytes: Uint8Array): unknown;
  /** Puts rows into the world in one change, which the listener doesn't hear of. */
  merge(rows: ReadonlyMap<string, unknown>): void;
  listen(listener: { change(key: string): void; clear(): void }): Unsubscribe;
};

function partOfTable<Row>(name: string, table: TableStore<Row>, codec: Codec<Row>): PersistedPart {
  return {
    name,
    keys: () => table.keys(),
    encode: (key) => (table.has(key) ? codec.encode(table.get(key) as Row) : null),
    decode: (_, bytes) => codec.decode(bytes),
    merge: (rows) => table.hydrate(rows as ReadonlyMap<string, Row>),
    listen: ({ change, clear }) =>
      table.listen((key) => {
        if (key !== undefined) change(key);
        else if (table.size === 0) clear();
      }),
  };
}

/**
 * What the user changed lies among the intents until the service has it. Here lies what the service
 * says, which no event tells again at the next start.
 */
function partOfOwned<Row>(name: string, table: OwnedTable<Row>, codec: Codec<Row>): PersistedPart {
  const part = partOfTable(name, table, codec);
  return {
    ...part,
    encode(key) {
      const row = table.own.wordOf(key);
      return row === undefined ? null : codec.encode(row);
    },
    listen: (listener) => both(part.listen(listener), listenToWords(table.own, listener.change)),
  };
}

function partOfWindows(world: World): PersistedPart {
  const { windows, readStates } = world.tables;
  const part = partOfTable("windows", windows, windowCodec);
  return {
    ...part,
    encode(timelineId) {
      const window = windows.get(timelineId);
      const { lastReadMsgId = 0n } = readStates.get(timelineId) ?? {};
      if (!window) return null;
      const excerpt = excerptOf(window, lastReadMsgId);
      return windowCodec.encode(withoutOwnReactions(world, timelineId, excerpt));
    },
    listen: (listener) =>
      both(
        part.listen(listener),
        listenToWords(world.ownReactions, (key) => listener.change(fromMessageKey(key).timelineId)),
      ),
  };
}

const both = (first: Unsubscribe, second: Unsubscribe) => () => {
  first();
  second();
};

const listenToWords = <Row>({ words }: OwnChanges<Row>, change: (key: string) => void) =>
  words.listen((key) => {
    if (key !== undefined) change(key);
  });

/** Each count lies beside the last event that it holds, which may come again after a start. */
type StoredCount = [count: number, countedTo: bigint | null];

function partOfMemberCounts({ tables, membersCountedTo }: World): PersistedPart {
  const { participantsCount } = tables;
  // Older builds have stored the bare count.
  const codec = jsonCodec<StoredCount | number>();
  return {
    ...partOfTable("participantsCount", participantsCount, jsonCodec<number>()),
    encode(key) {
      const count = participantsCount.get(key);
      return count === undefined ? null : codec.encode([count, membersCountedTo.get(key) ?? null]);
    },
    decode: (_, bytes) => codec.decode(bytes),
    merge(rows) {
      const counts = [...(rows as Map<string, StoredCount | number>)].map(([key, stored]) => {
        const [count, countedTo] = typeof stored === "number" ? [stored, null] : stored;
        return { key, count, countedTo };
      });
      for (const { key, countedTo } of counts) {
        if (countedTo !== null) membersCountedTo.setKey(key, countedTo);
      }
      participantsCount.hydrate(counts.map(({ key, count }) => [key, count]));
    },
  };
}

type PersistedValue = { value: ValueStore<unknown>; codec: Codec<unknown> };

const persisted = <T>(value: ValueStore<T | null>, codec: Codec<T>) =>
  ({ value, codec }) as PersistedValue;

/** Single values lie among other records in the store `kv`, each under its name. */
function partOfValues(world: World): PersistedPart {
  const values = new Map([
    ["selfId", persisted(world.selfId, jsonCodec<string>())],
    ["settings", persisted(world.settings, protoCodec(UserSettingsSchema))],
    ["notificationState", persisted(world.notificationState, protoCodec(NotificationStateSchema))],
  ]);
  return {
    name: "kv",
    keys: () => values.keys(),
    encode(key) {
      const { value, codec } = values.get(key) as PersistedValue;
      return value.get() === null ? null : codec.encode(value.get());
    },
    decode: (key, bytes) => values.get(key)?.codec.decode(bytes),
    merge(rows) {
      for (const [key, row] of rows) values.get(key)?.value.set(row);
    },
    listen({ change }) {
      const stops = [...values].map(([key, { value }]) => value.listen(() => change(key)));
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

/**
 * The windows last: they take longer than all others together, and the list of chats would change
 * under the reader's eyes if what it shows came after them.
 */
const persistedTables = [
  ...worldTableNames.filter((name) => worldTables[name].codec && name !== "windows"),
  "windows" as const,
];

const shownInChatList = [
  "kv",
  "chats",
  "users",
  "lastMessages",
  "readStates",
  "drafts",
  "chatSettings",
  "contacts",
  "calls",
  "folders",
  "files",
] satisfies ("kv" | WorldTableName)[];

/** A start brings these back in one step: part by part, the list would jump with each of them. */
export const partsOfChatList: ReadonlySet<string> = new Set(shownInChatList);

/** In the order in which a start brings them back. */
export const persistedParts = (world: World): PersistedPart[] => [
  partOfValues(world),
  ...persistedTables.map((name) => {
    if (name === "windows") return partOfWindows(world);
    if (name === "participantsCount") return partOfMemberCounts(world);
    const codec = worldTables[name].codec as Codec<unknown>;
    const table = world.tables[name];
    if (table instanceof OwnedTable) return partOfOwned(name, table, codec);
    return partOfTable(name, table as TableStore<unknown>, codec);
  }),
];

export const cacheLayout = (userId: string) => ({
  name: `ulmera-cache-${userId}`,
  version: 4,
  stores: [
    "kv",
    ...persistedTables,
    "cursors",
    "outbox",
    "outboxBlobs",
    "readIntents",
    "draftIntents",
    "reactionIntents",
  ],
});
