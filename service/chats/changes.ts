/*
 * Changes a chat as a member asks, and tells those whom it concerns. The rights needed follow from
 * the fields that the request names; then a whole new chat is built from the old one, and it is
 * stored and announced only if it differs. The content policy belongs to the timeline, so it is
 * stored and announced apart from the chat.
 */
import { equals } from "@bufbuild/protobuf";
import { type Chat, ChatKind, ChatPermission, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type {
  ChatService,
  UpdateChatRequest,
  UpdateChatRequest_ContentPolicy,
} from "@proto/ulmera/v1/rpc/chat_pb";
import { tellOutsiders } from "../calls/outsiders";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, notFound } from "../core/refusals";
import { nameOf, textOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { changeHandle } from "../people/handles";
import { pictureAfter } from "../records/file-refs";
import { requireMember, requireRight, rightsOf } from "./access";
import { ABOUT, colorOf, TITLE } from "./creation";
import { withTopics } from "./membership";
import { report } from "./report";

export const changeMethods: Handlers<typeof ChatService> = {
  updateChat({ tx, me }, request) {
    const chat = requireMember(tx, idText(request.chatId), me);
    // Has to come before changedChat, which doesn't only compute: it already hands a new handle to
    // changeHandle.
    requireRightTo(tx, chat, me, request);
    const changed = changedChat(tx, chat, me, request);
    // Stands before the comparison because a request with nothing but a policy leaves the chat
    // equal, and would end there unheard.
    if (request.contentPolicy) setPolicy(tx, chat, request.contentPolicy);
    if (equals(ChatSchema, chat, changed)) return { chat };
    tx.tables.chats.put(changed);
    tx.toChat(idText(chat.id), { case: "updated", value: { chat: changed } });
    // Ids are objects, so their texts are compared: two equal ids from different messages would
    // still differ by !==.
    if (idText(changed.soundpackId) !== idText(chat.soundpackId)) {
      for (const place of withTopics(tx, chat)) tellOutsiders(tx, place);
    }
    if (changed.title !== chat.title) {
      report(tx, chat, me, { case: "titleChanged", value: { newTitle: changed.title } });
    }
    if (idText(changed.avatarFileId) !== idText(chat.avatarFileId)) {
      const newAvatarFileId = changed.avatarFileId;
      report(tx, chat, me, { case: "avatarChanged", value: { newAvatarFileId } });
    }
    return { chat: changed };
  },
};

/**
 * What isn't taken out by name lands in `general`, so a field added to the request later asks for
 * the general right by itself. A sound pack alone needs MANAGE_SOUNDS; a pack together with a
 * title needs both rights.
 */
function requireRightTo(
  tx: Transaction,
  chat: Chat,
  userId: string,
  { $typeName, $unknown, chatId, soundpackId, ...general }: UpdateChatRequest,
): void {
  if (chat.kind === ChatKind.SAVED) throw invalid("saved messages can't be changed");
  if (soundpackId) requireRight(tx, chat, userId, ChatPermission.MANAGE_SOUNDS);
  // Only undefined counts as not named: an empty `about` asks for a change too.
  if (Object.values(general).every((value) => value === undefined)) return;
  const mayManageTopic =
    chat.kind === ChatKind.TOPIC && rightsOf(tx, chat, userId).has(ChatPermission.MANAGE_TOPICS);
  if (!mayManageTopic) requireRight(tx, chat, userId, ChatPermission.MANAGE_CHAT);
}

function changedChat(
  tx: Transaction,
  chat: Chat,
  userId: string,
  request: UpdateChatRequest,
): Chat {
  const { title, about, handle, iconColor } = request;
  if (handle !== undefined && handle !== chat.handle) {
    // A topic is as public as its forum.
    if (chat.kind === ChatKind.TOPIC) throw invalid("topics have no handle");
    changeHandle(tx, chat, handle);
  }
  // With ?? a false, 0 or "" from the request is a value to store, and only a missing field keeps
  // the old one. `joinPolicy` uses || instead, so that 0 keeps the present policy as well.
  return {
    ...chat,
    title: title === undefined ? chat.title : nameOf(title, TITLE),
    about: about === undefined ? chat.about : textOf(about, ABOUT),
    avatarFileId: pictureAfter(tx, request.avatarFile, chat.avatarFileId),
    handle: handle ?? chat.handle,
    joinPolicy: request.joinPolicy || chat.joinPolicy,
    signatures: request.signatures ?? chat.signatures,
    tabs: request.tabs ?? chat.tabs,
    iconColor: iconColor === undefined ? chat.iconColor : colorOf(iconColor),
    sortRank: request.sortRank ?? chat.sortRank,
    isClosed: request.isClosed ?? chat.isClosed,
    isHidden: request.isHidden ?? chat.isHidden,
    soundpackId: soundpackAfter(tx, userId, request.soundpackId, chat.soundpackId),
  };
}

/** A pack lets those who manage the chat's sounds change it, so only its maker brings it in. */
function soundpackAfter(
  { tables }: Transaction,
  userId: string,
  wanted: Uuid | undefined,
  current: Uuid | undefined,
): Uuid | undefined {
  // No id, or the present one, keeps the pack, whoever asks; so others may send back what is
  // there. An id with an empty text removes it.
  const packId = idText(wanted);
  if (!wanted || packId === idText(current)) return current;
  if (!packId) return undefined;
  // Somebody else's pack gets the same answer as one that doesn't exist.
  if (!tables.soundpacks.first("id = ? AND owner = ?", packId, userId)) throw notFound("soundpack");
  return wanted;
}

/**
 * The policy is replaced as a whole: an empty `forbidden` lifts all bans on kinds of content, and
 * doubles in the list are dropped.
 */
function setPolicy(
  tx: Transaction,
  chat: Chat,
  { forbidden, forbidForwardsOut }: UpdateChatRequest_ContentPolicy,
): void {
  const timelineId = idText(chat.timelineId);
  const timeline = tx.tables.timelines.get(timelineId);
  if (!timeline) throw notFound("timeline");
  const changed = { ...timeline, forbidden: [...new Set(forbidden)], forbidForwardsOut };
  tx.tables.timelines.put(changed, idText(chat.id));
  tx.toTimeline(timelineId, { case: "policyUpdated", value: { timeline: changed } });
}
