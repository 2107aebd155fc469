/*
 * Collects within one transaction the snapshot that a person's client starts from, and names the
 * streams that continue it. The chats come first, because their ids select the timelines and
 * calls. The timeline ids then select last messages and read states, and the call ids select the
 * participants, so the order of these queries matters.
 */
import type { MessageInitShape } from "@bufbuild/protobuf";
import type { GetUserStateResponseSchema } from "@proto/ulmera/v1/events/service_pb";
import { chatStream, type StreamRef, timelineStream, USER_STREAM } from "@/wire/ids";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { readStatesOf } from "../messages/read-state";
import { chatsOfMember } from "./my-streams";

/**
 * The list of ids is bound as one JSON text, so the SQL stays the same for any number of ids. An
 * empty list is `[]` and matches no row.
 */
const listed = "IN (SELECT value FROM json_each(?))";

type State = Omit<MessageInitShape<typeof GetUserStateResponseSchema>, "$typeName">;

/**
 * Everything that a person's client begins with, and the streams that go on from there. Each table
 * is asked once, however many chats there are.
 */
export function userStateOf(tx: Transaction, me: string): { state: State; streams: StreamRef[] } {
  const { tables } = tx;
  const chats = chatsOfMember(tx, me);
  const chatIds = JSON.stringify(chats.map(({ id }) => idText(id)));
  const timelines = tables.timelines.where(`chat ${listed}`, chatIds);
  const timelineIds = timelines.map(({ id }) => idText(id));
  // The placeholders are filled in order: the chat ids first, then the person. A call that meets
  // both conditions still comes back once, as it is one row.
  const calls = tables.calls.where(
    // Also the call of a strange chat that the person came into by its link.
    `chat ${listed} OR id IN (SELECT call FROM call_participants WHERE user = ?)`,
    chatIds,
    me,
  );
  // For `lastMessages` the inner query picks the highest undeleted id of a timeline. Where there
  // is none it gives NULL, which `IN` doesn't match, so such a timeline simply has no last message
  // here.
  const state: State = {
    bundle: { chats },
    me: tables.users.get(me),
    timelines,
    lastMessages: tables.messages.where(
      `rowid IN (SELECT (SELECT rowid FROM messages WHERE timeline = value AND deleted = 0
        ORDER BY id DESC LIMIT 1) FROM json_each(?))`,
      JSON.stringify(timelineIds),
    ),
    calls,
    callParticipants: tables.callParticipants.where(
      `call ${listed} ORDER BY rowid`,
      JSON.stringify(calls.map(({ id }) => idText(id))),
    ),
    mySettings: tables.settings.get(me),
    myContacts: tables.contacts.where("user = ?", me),
    myBlocks: tables.blocks.where("user = ?", me),
    myFolders: tables.folders.where("user = ?", me),
    myChatSettings: tables.chatSettings.where("user = ?", me),
    myReadStates: readStatesOf(tx, me, timelineIds),
    myDrafts: tables.drafts.where("user = ?", me),
    myScheduled: tables.scheduled.where("user = ?", me),
    // Links have neither a sender nor a receiver.
    myInvites: tables.invites.where("sender = ? OR receiver = ?", me, me),
    notificationState: notificationStateOf(tx, me),
  };
  const chatStreams = chats.map(({ id }) => chatStream(idText(id)));
  return { state, streams: [USER_STREAM, ...chatStreams, ...timelineIds.map(timelineStream)] };
}

function notificationStateOf({ tables }: Transaction, me: string) {
  const lastSeenId = tables.notificationStates.get(me)?.lastSeenId;
  // The comparison is strict: the notification seen last doesn't count as unseen itself.
  const unseenCount = tables.notifications.count("user = ? AND id > ?", me, idText(lastSeenId));
  return { unseenCount, lastSeenId };
}
