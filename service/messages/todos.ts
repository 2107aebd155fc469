/*
 * Keeps the to-do lists that hang on messages: begins them, adds items and ticks items off. A list
 * is stored as a whole under its timeline and message. Each change builds a new list from the
 * stored one, and putTodo writes it and sends it out complete, so readers never have to piece
 * changes together. The author may always pass the permission flags, while others need the one
 * that fits the change.
 */
import { create } from "@bufbuild/protobuf";
import {
  type FormattedText,
  type Todo,
  TodoCompletionSchema,
  type TodoItem,
  TodoItemSchema,
  TodoSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { SendMessageRequest_NewTodo, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { chatOfTimeline, requireWriter } from "../chats/access";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { hasWords, longest, requireShort } from "./content";
import { requireMessage } from "./find";
import { requireMaySay, requireUnblocked } from "./may-send";

/**
 * Holds for the whole list, with the items that are appended later.
 */
const MOST_ITEMS = 30;

export function requireValidTodo({ title, items }: SendMessageRequest_NewTodo): void {
  if (!hasWords(title)) throw invalid("a to-do list needs a title");
  requireShort(title, longest.title);
  requireValidItems(items, 0);
}

/**
 * The number of items already there counts towards the limit: with 28 before, 2 more fit and 3 are
 * refused. An empty addition is refused too.
 */
function requireValidItems(items: readonly FormattedText[], before: number): void {
  for (const item of items) requireShort(item, longest.item);
  const fits = items.length > 0 && before + items.length <= MOST_ITEMS;
  if (!fits || !items.every(hasWords)) {
    throw invalid(`a to-do list has 1 to ${MOST_ITEMS} items with text`);
  }
}

/** Numbers on from the last item, so that an id never changes its meaning. */
const itemsAfter = (last: TodoItem | undefined, titles: readonly FormattedText[]): TodoItem[] =>
  titles.map((title, index) =>
    create(TodoItemSchema, { itemId: (last?.itemId ?? 0) + index + 1, title }),
  );

/** Begins the to-do list of a message that was just sent. */
export function startTodo(
  tx: Transaction,
  timelineId: string,
  msgId: bigint,
  { title, items, othersCanAppend, othersCanComplete }: SendMessageRequest_NewTodo,
): void {
  const todo = create(TodoSchema, {
    msgId,
    title,
    items: itemsAfter(undefined, items),
    othersCanAppend,
    othersCanComplete,
  });
  putTodo(tx, timelineId, todo);
}

function putTodo(tx: Transaction, timelineId: string, todo: Todo): void {
  // Table and event go together here, so a change that went around this function would leave
  // readers with the old list.
  tx.tables.todos.put(todo, timelineId);
  tx.toTimeline(timelineId, { case: "todoUpdated", value: { todo } });
}

/** The list, for somebody who wrote it or who may do this with the lists of others. */
function requireTodo(
  tx: Transaction,
  timelineId: string,
  msgId: bigint,
  userId: string,
  permission: "othersCanAppend" | "othersCanComplete",
): Todo {
  // The right to write in the chat is checked before the message is looked up, so somebody without
  // it learns nothing about which messages exist.
  requireUnblocked(tx, requireWriter(tx, timelineId, userId), userId);
  const { senderUserId } = requireMessage(tx, timelineId, msgId);
  const todo = tx.tables.todos.get(timelineId, msgId);
  // A message that exists but has no list gets the answer for a missing message.
  if (!todo) throw refuse("timeline", "messageNotFound");
  if (idText(senderUserId) !== userId && !todo[permission]) throw refuse("timeline", "notAuthor");
  return todo;
}

export const todoMethods: Handlers<typeof TimelineService> = {
  appendTodoItems({ tx, me }, request) {
    const timelineId = idText(request.timelineId);
    const todo = requireTodo(tx, timelineId, request.msgId, me, "othersCanAppend");
    // With the flag off, only the author gets past requireTodo, and then has to pass the check for
    // writing words in this chat. With the flag on, that check is skipped.
    if (!todo.othersCanAppend) requireMaySay(tx, chatOfTimeline(tx, timelineId), timelineId, me);
    requireValidItems(request.items, todo.items.length);
    const items = [...todo.items, ...itemsAfter(todo.items.at(-1), request.items)];
    const changed = { ...todo, items };
    putTodo(tx, timelineId, changed);
    return { todo: changed };
  },

  setTodoCompletion({ tx, me }, { timelineId: timeline, msgId, itemId, completed }) {
    const timelineId = idText(timeline);
    const todo = requireTodo(tx, timelineId, msgId, me, "othersCanComplete");
    const item = todo.items.find((one) => one.itemId === itemId);
    if (!item) throw invalid("the list has no such item");
    // Taking out one's own entry first leaves each person with at most one tick on an item.
    const others = item.completions.filter(({ userId }) => idText(userId) !== me);
    if (others.length < item.completions.length === completed) return { todo };
    const mine = completed ? [create(TodoCompletionSchema, { userId: idOf(me) })] : [];
    const ticked = { ...item, completions: [...others, ...mine] };
    // Comparing by identity works because item was taken from this same array. The other items
    // keep their places and ids.
    const items = todo.items.map((one) => (one === item ? ticked : one));
    const changed = { ...todo, items };
    putTodo(tx, timelineId, changed);
    return { todo: changed };
  },
};
