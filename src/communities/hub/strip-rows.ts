/*
 * Works out the rows from the tables and the time it is given, without reading a store itself.
 * Live meetings and calls are matched by call id: a meeting whose call has a row only lends that
 * row its title. What is left is grouped by chat, with meetings before calls before the next
 * meeting, and the joined call is held back for the end.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { AgendaItem } from "@proto/ulmera/v1/rpc/event_pb";
import { isOccurrenceLive } from "@/derived/events/occurrences";
import { uuidToString } from "@/schema/ids";

type Table<Row> = { get(id: string): Row | undefined; entries(): Iterable<[string, Row]> };

/** One row under the head of the first page. */
export type StripRow =
  /** A meeting that is on, without a call that people are in. */
  | { kind: "meeting"; chatId: string; item: AgendaItem; isFirst: boolean }
  | {
      kind: "call";
      chatId: string;
      callId: string;
      roster: readonly CallParticipant[];
      /** The meeting that it belongs to. */
      eventTitle: string | null;
      hasChatTitle: boolean;
      isJoined: boolean;
    }
  /** The next meeting; without the chat when that stands above it already. */
  | { kind: "next"; chatId: string; item: AgendaItem; hasChat: boolean };

type World = {
  readonly items: readonly AgendaItem[];
  readonly now: number;
  readonly chats: Table<Chat>;
  readonly calls: { has(id: string): boolean };
  readonly callParticipants: Table<readonly CallParticipant[]>;
  /** The call that this page takes part in. */
  readonly joinedCallId: string | null;
};

type CallRow = Extract<StripRow, { kind: "call" }>;

const chatIdOf = ({ event }: AgendaItem): string => uuidToString(event?.chatId) ?? "";
const callIdOf = ({ event }: AgendaItem): string | null => uuidToString(event?.callId);

/** What is on now and what comes next, chat by chat; the user's own call stands last. */
export function stripRows({ items, now, joinedCallId, ...tables }: World): StripRow[] {
  const live = items.filter((item) => isOccurrenceLive(item, now, tables.callParticipants));
  // Takes the first match, so the items must come ordered by their start for this to be the
  // nearest one.
  const next = items.find(({ occursAtMs }) => occursAtMs > now);
  const chatOfCall = new Map<string, string>();
  for (const [chatId, chat] of tables.chats.entries()) {
    const callId = uuidToString(chat.callId);
    // The first chat that names a call keeps it, so a call named by two chats still gets one row.
    if (callId && !chatOfCall.has(callId)) chatOfCall.set(callId, chatId);
  }
  const calls = [...tables.callParticipants.entries()].flatMap(([callId, roster]): CallRow[] => {
    const chatId = chatOfCall.get(callId);
    if (!chatId || roster.length === 0 || !tables.calls.has(callId)) return [];
    const eventTitle = live.find((item) => callIdOf(item) === callId)?.event?.title ?? null;
    const isJoined = callId === joinedCallId;
    // The joined call stands outside its chat's group and so carries the chat title itself; for
    // the other calls this value is replaced when the groups are built.
    return [{ kind: "call", chatId, callId, roster, eventTitle, hasChatTitle: isJoined, isJoined }];
  });
  const shownCallIds = new Set(calls.map(({ callId }) => callId));
  // Looks at all calls, the joined one too, so a meeting that the user sits in isn't listed a
  // second time.
  const meetings = live.filter((item) => !shownCallIds.has(callIdOf(item) ?? ""));
  const others = calls.filter(({ isJoined }) => !isJoined);
  // A set keeps the order of insertion: meetings in chats A and B with calls in B and C give A, B,
  // C.
  const chatIds = new Set([...meetings.map(chatIdOf), ...others.map(({ chatId }) => chatId)]);

  const rows = [...chatIds].flatMap((chatId): StripRow[] => {
    const own = meetings.filter((item) => chatIdOf(item) === chatId);
    return [
      ...own.map((item, at) => ({ kind: "meeting" as const, chatId, item, isFirst: at === 0 })),
      ...others
        .filter((call) => call.chatId === chatId)
        .map((call) => ({ ...call, hasChatTitle: own.length === 0 })),
      ...(next && chatIdOf(next) === chatId
        ? [{ kind: "next" as const, chatId, item: next, hasChat: false }]
        : []),
    ];
  });
  // The joined call's chat isn't in the set on that call's account, so a next meeting there gets a
  // row that names the chat.
  if (next && !chatIds.has(chatIdOf(next))) {
    rows.push({ kind: "next", chatId: chatIdOf(next), item: next, hasChat: true });
  }
  return [...rows, ...calls.filter(({ isJoined }) => isJoined)];
}
