/*
 * Makes groups, channels, forums and topics, and deletes chats. Each handler checks the caller and
 * the request, then leaves the storing to makeChat, which puts nobody into the new chat. Entering
 * is a second step: a community takes its creator in through getIn and sends invitations, while a
 * topic gets no participants and is followed by the members of its forum. Deleting goes to
 * removeChat once the rule for the chat's kind is met.
 */
import { ChatKind, ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatService } from "@proto/ulmera/v1/rpc/chat_pb";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, Refusal } from "../core/refusals";
import { nameOf, textOf } from "../core/texts";
import { inviteToChat } from "../invites/invitations";
import { requireHandle } from "../people/handles";
import { pictureAfter } from "../records/file-refs";
import { isCommunity, memberIds, requireMember, requireOwner, requireRight } from "./access";
import { getIn, makeChat, startFollowing, withTopics } from "./membership";
import { removeChat } from "./removal";
import { report } from "./report";

export const TITLE = 128;
export const ABOUT = 4096;
const MOST_COLOR = 0xffffff;

/** A topic's colour: 24 bits, 0 for none. */
export function colorOf(color: number): number {
  // Both ends of the range pass: 0 and 0xffffff are kept, 0x1000000 is refused.
  if (color < 0 || color > MOST_COLOR) throw invalid("a colour has 24 bits");
  return color;
}

export const creationMethods: Handlers<typeof ChatService> = {
  createChat({ tx, me }, request) {
    if (!isCommunity(request)) throw invalid("not a group, channel or forum");
    if (request.handle) requireHandle(tx, request.handle);
    const chat = makeChat(tx, {
      kind: request.kind,
      title: nameOf(request.title, TITLE),
      about: textOf(request.about, ABOUT),
      handle: request.handle,
      joinPolicy: request.joinPolicy || JoinPolicy.OPEN,
      avatarFileId: pictureAfter(tx, request.avatarFile, undefined),
      ownerUserId: idOf(me),
    });
    // Comes before getIn, which marks the timeline read up to its last message, so that whatever
    // the report adds there counts as read by the creator.
    report(tx, chat, me, { case: "chatCreated", value: { title: chat.title } });
    getIn(tx, chat, me);
    // The set drops ids that were sent twice.
    for (const userId of new Set(request.inviteUserIds.map(idText))) {
      try {
        inviteToChat(tx, chat, me, userId);
      } catch (error) {
        // Who can't be invited doesn't keep the chat from being made.
        if (!(error instanceof Refusal)) throw error;
      }
    }
    return { chat };
  },

  createTopic({ tx, me }, request) {
    const forum = requireMember(tx, idText(request.forumId), me);
    if (forum.kind !== ChatKind.FORUM) throw invalid("only forums have topics");
    requireRight(tx, forum, me, ChatPermission.MANAGE_TOPICS);
    // The first entry is the forum itself; the rest are the topics it had before this one, so this
    // is read ahead of makeChat.
    const [, ...others] = withTopics(tx, forum);
    // The new topic ranks after the highest one: ranks 1, 2 and 5 give 6. The 0 gives a forum's
    // first topic rank 1, as Math.max of nothing is -Infinity.
    const topic = makeChat(tx, {
      kind: ChatKind.TOPIC,
      parentChatId: forum.id,
      title: nameOf(request.title, TITLE),
      iconColor: colorOf(request.iconColor),
      avatarFileId: pictureAfter(tx, request.avatarFile, undefined),
      sortRank: Math.max(0, ...others.map(({ sortRank }) => sortRank)) + 1,
    });
    for (const userId of memberIds(tx, forum)) startFollowing(tx, topic, userId);
    tx.toChat(idText(forum.id), { case: "topicCreated", value: { topic } });
    report(tx, topic, me, { case: "topicCreated", value: { title: topic.title } });
    return { topic };
  },

  deleteChat({ tx, me }, request) {
    const chat = requireMember(tx, idText(request.chatId), me);
    if (chat.kind === ChatKind.SAVED) throw invalid("saved messages stay");
    // Either person may delete a direct chat; other kinds need the right over topics or the owner.
    if (chat.kind === ChatKind.TOPIC) requireRight(tx, chat, me, ChatPermission.MANAGE_TOPICS);
    else if (chat.kind !== ChatKind.DIRECT) requireOwner(chat, me);
    removeChat(tx, chat);
    return {};
  },
};
