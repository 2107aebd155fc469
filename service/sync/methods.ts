import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import type { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { chatStream, type StreamRef, timelineStream, toStreamKey } from "@/wire/ids";
import { commandsIn } from "../bots/commands";
import { memberOf, requireMember, requireReader, rightsOf, rootOf } from "../chats/access";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import type { Transaction } from "../core/transaction";
import { lastMessageOf } from "../messages/find";
import { Cursors } from "./cursors";
import { logOf } from "./my-streams";
import { userStateOf } from "./user-state";

/** The state answers. Each comes with the place in the logs where its stream goes on. */
export function syncMethods({ database, log }: Engine): Handlers<typeof SyncService> {
  const cursors = new Cursors(database);
  const cursorOf = (ref: StreamRef, me: string) => ({
    stream: toStreamKey(ref),
    cursor: cursors.make(log.head(logOf(ref, me))),
  });
  return {
    getUserState({ tx, me }) {
      const { state, streams } = userStateOf(tx, me);
      return { ...state, cursors: streams.map((ref) => cursorOf(ref, me)) };
    },

    getChatState({ tx, me }, request) {
      const chatId = idText(request.chatId);
      const chat = requireMember(tx, chatId, me);
      const root = idText(rootOf(tx, chat).id);
      const { tables } = tx;
      const keyboard = tables.replyKeyboards.get(chatId);
      return {
        chat,
        me: memberOf(tx, chat, me),
        participantsCount: tables.participants.count("chat = ?", root),
        roles: tables.roles.where("chat = ? ORDER BY id", root),
        // Those of a topic's forum count there as well, and clients know them from the forum.
        botCommands: chat.parentChatId ? [] : commandsIn(tx, chat),
        replyKeyboardBotId: keyboard?.botUserId,
        replyKeyboard: keyboard?.keyboard,
        call: tables.calls.get(idText(chat.callId)),
        callParticipants: tables.callParticipants.where(
          "call = ? ORDER BY rowid",
          idText(chat.callId),
        ),
        invites: rightsOf(tx, chat, me).has(ChatPermission.MANAGE_INVITES)
          ? invitesToManage(tx, root)
          : [],
        cursor: cursorOf(chatStream(chatId), me),
      };
    },

    getTimelineState({ tx, me }, request) {
      const timelineId = idText(request.timelineId);
      requireReader(tx, timelineId, me);
      return {
        timeline: tx.tables.timelines.get(timelineId),
        lastMessage: lastMessageOf(tx, timelineId),
        othersReadMaxId: BigInt(othersMark(tx, timelineId, me)),
        cursor: cursorOf(timelineStream(timelineId), me),
      };
    },
  };
}

const invitesToManage = ({ tables }: Transaction, chatId: string) =>
  tables.invites.where("chat = ? AND kind IN ('chatLink', 'chatJoinRequest')", chatId);

const othersMark = ({ database }: Transaction, timelineId: string, me: string): number =>
  database.one<{ mark: number | null }>(
    "SELECT MAX(lastRead) AS mark FROM marks WHERE timeline = ? AND user <> ?",
    timelineId,
    me,
  )?.mark ?? 0;
