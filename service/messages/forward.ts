/*
 * Sends copies of messages from one timeline to another in the name of whoever forwards them. A
 * request is first looked up among those already answered, then its source is checked, its target
 * opened, and each message sent anew through sendMessage in order of ids. The answer is remembered
 * at the end under the request's randomId, which lets a repeated request get it back. Copies share
 * files with their source, but get polls, lists, albums and previews of their own.
 */
import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  type Message,
  type MessageForward,
  MessageForwardSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import {
  SendMessageRequest_NewPollSchema,
  SendMessageRequest_NewTodoSchema,
  type TimelineService,
} from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireWriter } from "../chats/access";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { allows } from "../people/privacy";
import type { Content } from "./content";
import { requireMessage } from "./find";
import { copyPage } from "./link-previews";
import { requirePatience } from "./may-send";
import { madeBefore, remember } from "./repeats";
import { sendMessage } from "./send";
import { openTarget } from "./targets";

type Lists = Pick<Content, "poll" | "todo">;

/** What happened in a chat stays there, without keeping back what was said around it. */
function requireForwardable(
  tx: Transaction,
  timelineId: string,
  msgIds: readonly bigint[],
): Message[] {
  // One missing or deleted message refuses the whole request, while a notice among others is
  // merely left out.
  const messages = msgIds.map((msgId) => requireMessage(tx, timelineId, msgId));
  const said = messages.filter(({ action }) => !action);
  if (said.length === 0) throw refuse("timeline", "notForwardable");
  return said;
}

/** A poll or to-do list begins anew where it comes to: nobody there has voted or ticked yet. */
function listsOf({ tables }: Transaction, { timelineId, msgId }: Message): Lists {
  const key = [idText(timelineId), msgId] as const;
  const [poll, todo] = [tables.polls.get(...key), tables.todos.get(...key)];
  // Fields are picked by name, so votes and ticks can't slip into the copy. For a message with
  // neither poll nor list both stay undefined. Options and items without a text are dropped.
  return {
    poll: poll && {
      ...create(SendMessageRequest_NewPollSchema),
      question: poll.question,
      options: poll.options.flatMap(({ text }) => text ?? []),
      multipleChoice: poll.multipleChoice,
      publicVoters: poll.publicVoters,
    },
    todo: todo && {
      ...create(SendMessageRequest_NewTodoSchema),
      title: todo.title,
      items: todo.items.flatMap(({ title }) => title ?? []),
      othersCanAppend: todo.othersCanAppend,
      othersCanComplete: todo.othersCanComplete,
    },
  };
}

/** Names who wrote a message first; only by name when they don't let the forwarding person link them. */
function headerOf(tx: Transaction, chat: Chat, source: Message, userId: string): MessageForward {
  const known = source.forward;
  // A header without an author's id holds just a name. It is passed on as it is, for there is
  // nobody left whose setting could be asked.
  if (known && !known.fromUserId) return known;
  const author = known?.fromUserId ?? source.senderUserId;
  const authorId = idText(author);
  // Asked even when the source is itself a copy with a known author, so a later change of the
  // setting holds for all further copies. Forwarding one's own words needs no leave.
  if (authorId !== userId && !allows(tx, authorId, "privacyForwards", userId)) {
    const hiddenName = tx.tables.users.get(authorId)?.displayName;
    return create(MessageForwardSchema, { hiddenName });
  }
  // Only a message in the channel's own timeline gets a way back to the post. Otherwise post is
  // false, and spreading that adds nothing.
  const isPost =
    chat.kind === ChatKind.CHANNEL && idText(chat.timelineId) === idText(source.timelineId);
  const post = isPost && { fromTimelineId: source.timelineId, fromMsgId: source.msgId };
  return known ?? create(MessageForwardSchema, { fromUserId: author, ...post });
}

export const forwardMethods: Handlers<typeof TimelineService> = {
  forwardMessages({ tx, me, origin }, request) {
    // Comes before all checks: a repeated request gets its first answer even if the source was
    // deleted since, and forwardsCount doesn't rise twice.
    const made = madeBefore(tx, me, request);
    if (made) return made;
    const fromId = idText(request.fromTimelineId);
    const chat = requireWriter(tx, fromId, me);
    if (tx.tables.timelines.get(fromId)?.forbidForwardsOut) {
      throw refuse("timeline", "forwardsProtected");
    }
    // The comparison needn't handle equal ids, for the Set has removed them. Subtracting would not
    // do, as sort wants a number and not a bigint.
    const msgIds = [...new Set(request.msgIds)].sort((a, b) => (a < b ? -1 : 1));
    if (msgIds.length === 0) throw invalid("no message is chosen");
    const sources = requireForwardable(tx, fromId, msgIds);

    // Opened after the source has passed its checks, since this step can create a chat that a
    // refused request has no use for.
    const { timelineId, createdChat } = openTarget(tx, me, request.target);
    const albums = new Map<string, string>();
    // Each old album gets one new id on first sight, and its other messages find it in the map.
    // The map lives for one request, so parts of an album forwarded separately become separate
    // albums.
    const newAlbum = (id: string) => {
      if (id && !albums.has(id)) albums.set(id, tx.newId());
      return idOf(albums.get(id) ?? "");
    };
    const messages = sources.map((source) => {
      const { text, fileIds, webPageId, forwardsCount = 0 } = source;
      // Stores the new count on the source without an event in its timeline.
      tx.tables.messages.put({ ...source, forwardsCount: forwardsCount + 1 });
      const groupedId = newAlbum(idText(source.groupedId));
      const content = { text, fileIds, groupedId, ...listsOf(tx, source) };
      const forward = headerOf(tx, chat, source, me);
      const sender = { userId: me, origin };
      const further = { forward, webPageId: copyPage(tx, webPageId) };
      return sendMessage(tx, timelineId, sender, content, further);
    });
    requirePatience(tx, timelineId, me, messages.length);
    remember(tx, me, request.randomId, timelineId, messages);
    return { messages, createdChat };
  },
};
