import { areOfOneAlbum } from "@/derived/messages/album";
import type { MessageRow } from "@/derived/messages/message-row";
import { isSameList, isSameRecord } from "@/lib/same";
import { uuidToString } from "@/schema/ids";

/** `id` lasts as long as what it stands for; `key` changes when older messages come in front. */
type Item = { readonly id: string; readonly key: string };

export type DateItem = Item & { readonly kind: "date"; readonly date: number };
export type UnreadItem = Item & { readonly kind: "unread" };
/** What happened in the chat. The end of a call carries its beginning, which isn't shown then. */
export type ServiceItem = Item & {
  readonly kind: "service";
  readonly row: MessageRow;
  readonly callStart?: MessageRow;
};
export type MessageItem = Item & {
  readonly kind: "message";
  /** Of an album its first message. */
  readonly row: MessageRow;
  readonly album?: readonly MessageRow[];
  readonly isFirstInGroup: boolean;
  readonly isLastInGroup: boolean;
};

/** What stands in the list of messages, from top to bottom. */
export type MessageListItem = DateItem | UnreadItem | ServiceItem | MessageItem;

export type ListItemOptions = {
  /** 0 when nothing was read. */
  readonly lastReadMsgId: bigint;
  /** A channel: who wrote a post doesn't matter. */
  readonly isBroadcast: boolean;
  /** Earlier messages aren't loaded: the first unread one may be among them. */
  readonly hasOlder?: boolean;
};

/** The largest distance between two neighbouring messages of one group. */
export const GROUP_GAP_MS = 600_000;

/** Two kinds of actions are shown as messages of their sender. */
export function isServiceRow({ message }: MessageRow): boolean {
  const action = message.action?.kind.case;
  return action !== undefined && action !== "dmCallEnded" && action !== "eventCreated";
}

/** For each end of a call the beginning that it belongs to. */
export function pairCallSessions(rows: readonly MessageRow[]): ReadonlyMap<MessageRow, MessageRow> {
  const pairs = new Map<MessageRow, MessageRow>();
  const starts = new Map<bigint, MessageRow>();
  let openStart: MessageRow | undefined;
  for (const row of rows) {
    const action = row.message.action?.kind;
    if (action?.case !== "callStarted" && action?.case !== "callEnded") continue;
    const { callFromMsgId } = action.value;
    if (action.case === "callStarted") {
      if (callFromMsgId > 0n) starts.set(callFromMsgId, row);
      else openStart = row;
      continue;
    }
    const start = callFromMsgId > 0n ? starts.get(callFromMsgId) : openStart;
    if (callFromMsgId === 0n) openStart = undefined;
    if (start) pairs.set(row, start);
  }
  return pairs;
}

const timeOf = ({ message }: MessageRow): number => Number(message.createdAtMs);

/** The local midnight before a moment. Neighbours mostly share their day. */
function dayFinder(): (ms: number) => number {
  let [start, end] = [0, 0];
  return (ms) => {
    if (ms < start || ms >= end) {
      const date = new Date(ms);
      const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()];
      start = new Date(year, month, day).getTime();
      end = new Date(year, month, day + 1).getTime();
    }
    return start;
  };
}

/** The same for a message on its way and the one that it becomes, and for an album as it grows. */
const lastingId = ({ groupedId, pendingRandomId, isOwn, message, key }: MessageRow): string =>
  groupedId ?? pendingRandomId ?? (isOwn ? uuidToString(message.randomId) : null) ?? key;

/** Turns rows into what the list shows. Items that stay as they were in `before` are handed back. */
export function buildListItems(
  rows: readonly MessageRow[],
  { lastReadMsgId, isBroadcast, hasOlder = false }: ListItemOptions,
  before: readonly MessageListItem[] = [],
): readonly MessageListItem[] {
  const callStarts = pairCallSessions(rows);
  const hidden = new Set(callStarts.values());
  const visible = rows.filter((row) => !row.message.isDeleted && !hidden.has(row));
  const unreadIndex = firstUnreadIndex(visible, lastReadMsgId);
  const firstUnread = unreadIndex === 0 && hasOlder ? Number.POSITIVE_INFINITY : unreadIndex;
  const dayOf = dayFinder();
  const known = new Map(before.map((item) => [item.id, item]));
  const ids = new Set<string>();
  const items: MessageListItem[] = [];

  const add = <Kind extends MessageListItem>(item: Kind) => {
    // Two parts of an album may lie apart, and clocks of senders may go back to an earlier day.
    let { id } = item;
    while (ids.has(id)) id += "+";
    ids.add(id);
    const whole = { ...item, id };
    const old = known.get(id);
    items.push(old && isSameRecord<MessageListItem>(old, whole) ? old : whole);
  };
  const isSameDay = (a: MessageRow, b: MessageRow) => dayOf(timeOf(a)) === dayOf(timeOf(b));
  const areGrouped = (a: MessageRow | undefined, b: MessageRow | undefined) =>
    a !== undefined &&
    b !== undefined &&
    !isServiceRow(a) &&
    !isServiceRow(b) &&
    Math.abs(timeOf(a) - timeOf(b)) <= GROUP_GAP_MS &&
    (isBroadcast || (a.isOwn === b.isOwn && a.senderId === b.senderId)) &&
    isSameDay(a, b);

  let hasDivider = false;
  for (let index = 0; index < visible.length; index++) {
    const row = visible[index] as MessageRow;
    const previous = visible[index - 1];
    if (!previous || !isSameDay(previous, row)) {
      const date = timeOf(row);
      add({ kind: "date", id: `date:${dayOf(date)}`, key: `date:${date}:${index}`, date });
    }
    if (!hasDivider && index >= firstUnread) {
      hasDivider = true;
      add({ kind: "unread", id: "unread-divider", key: "unread-divider" });
    }
    const item = { id: lastingId(row), key: row.key, row };
    if (isServiceRow(row)) {
      add({ ...item, kind: "service", callStart: callStarts.get(row) });
      continue;
    }
    const start = index;
    while (areOfOneAlbum(row, visible[index + 1])) index++;
    add({
      ...item,
      kind: "message",
      album:
        index > start ? sameAlbum(visible.slice(start, index + 1), known.get(item.id)) : undefined,
      isFirstInGroup: !areGrouped(previous, row),
      isLastInGroup: !areGrouped(visible[index], visible[index + 1]),
    });
  }
  return isSameList(before, items) ? before : items;
}

function sameAlbum(album: readonly MessageRow[], old: MessageListItem | undefined) {
  const known = old?.kind === "message" ? old.album : undefined;
  return known && isSameList(known, album) ? known : album;
}

/** Where the divider belongs; nowhere when only the very last message is unread. */
function firstUnreadIndex(visible: readonly MessageRow[], lastReadMsgId: bigint): number {
  const index =
    lastReadMsgId > 0n
      ? visible.findIndex(({ isOwn, msgId }) => !isOwn && msgId > lastReadMsgId)
      : -1;
  return index < 0 || index === visible.length - 1 ? Number.POSITIVE_INFINITY : index;
}

/** The rows that an item shows; none for dates and the divider. */
export function rowsOfItem(item: MessageListItem): readonly MessageRow[] {
  if (item.kind === "date" || item.kind === "unread") return [];
  return (item.kind === "message" && item.album) || [item.row];
}

/** The place of a message, wherever in an album it is. */
export const indexOfMessage = (items: readonly MessageListItem[], msgId: bigint): number =>
  items.findIndex((item) => rowsOfItem(item).some((row) => row.msgId === msgId));

export const indexOfKey = (items: readonly MessageListItem[], key: string): number =>
  items.findIndex((item) => item.key === key || rowsOfItem(item).some((row) => row.key === key));

/** The newest message; 0 while the service has none of them. */
export const newestIdOf = (items: readonly MessageListItem[]): bigint =>
  items.flatMap(rowsOfItem).findLast(({ msgId }) => msgId > 0n)?.msgId ?? 0n;
