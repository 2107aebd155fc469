import { create } from "@bufbuild/protobuf";
import { JoinMethod } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { type Bot, BotSchema, type BotService } from "@proto/ulmera/v1/rpc/bot_pb";
import { isBanned, isMember, requireCommunity } from "../chats/access";
import { join } from "../chats/joining";
import { idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { invalid, notFound, refuse } from "../core/refusals";
import { nameOf, textOf } from "../core/texts";
import type { Transaction } from "../core/transaction";
import type { AccessTokens } from "../identity/tokens";
import { picturesOf } from "../people/found";
import { requireHandle } from "../people/handles";
import { makeUser } from "../people/new-user";
import { requireMe, saveUser } from "../people/peers";
import { BIO, NAME } from "../people/profile";
import { pictureAfter } from "../records/file-refs";
import { chatsOfMember } from "../sync/my-streams";
import { readCommands, tellCommands } from "./commands";
import { removeBot } from "./removal";
import { replaceToken } from "./tokens";

const LONGEST_KEY = 100;
const LONGEST_CURSOR = 256;

/** A bot together with its user, as its owner sees it. */
const wholeBot = ({ tables }: Transaction, bot: Bot): Bot => ({
  ...bot,
  user: tables.users.get(idText(bot.user?.id)),
});

/** The caller's own bot. */
function requireMine({ tx, me }: Call, id: Uuid | undefined): Bot {
  const bot = tx.tables.bots.first("id = ? AND owner = ?", idText(id), me);
  if (!bot) throw notFound("bot");
  return bot;
}

/** Bots: users that people make for programs of theirs. */
export const botMethods = (tokens: AccessTokens): Handlers<typeof BotService> => ({
  createBot({ tx, me }, { handle, displayName, bio }) {
    if (!/bot$/i.test(handle)) throw invalid("a bot's handle ends in bot");
    requireHandle(tx, handle);
    const botId = tx.newId();
    const user = makeUser(tx, botId, {
      kind: UserKind.BOT,
      handle,
      displayName: nameOf(displayName, NAME),
      bio: textOf(bio, BIO),
    });
    const bot = create(BotSchema, { user: { id: user.id }, createdAtMs: BigInt(tx.now) });
    tx.tables.bots.put(bot, me);
    return { bot: { ...bot, user }, token: replaceToken(tx, tokens, botId) };
  },

  listMyBots({ tx, me }) {
    const found = tx.tables.bots.where("owner = ? ORDER BY created, id", me);
    const bots = found.map((bot) => wholeBot(tx, bot));
    return {
      bots,
      avatarFiles: picturesOf(
        tx,
        bots.flatMap(({ user }) => user ?? []),
      ),
    };
  },

  rotateBotToken(call, { botUserId }) {
    requireMine(call, botUserId);
    return { token: replaceToken(call.tx, tokens, idText(botUserId)) };
  },

  updateBot(call, { botUserId, displayName, bio, avatarFile }) {
    const { tx } = call;
    requireMine(call, botUserId);
    const user = requireMe(tx, idText(botUserId));
    const changed = {
      ...user,
      displayName: displayName === undefined ? user.displayName : nameOf(displayName, NAME),
      bio: bio === undefined ? user.bio : textOf(bio, BIO),
      avatarFileId: pictureAfter(tx, avatarFile, user.avatarFileId),
    };
    return { user: saveUser(tx, changed) };
  },

  deleteBot(call, { botUserId }) {
    requireMine(call, botUserId);
    removeBot(call.tx, idText(botUserId));
    return {};
  },

  /** Anybody in a chat may bring any bot along. */
  addBotToChat({ tx, me }, { botUserId, chatId }) {
    const chat = requireCommunity(tx, idText(chatId), me);
    const botId = idText(botUserId);
    const bot = tx.tables.bots.get(botId);
    if (!bot) throw notFound("bot");
    if (isMember(tx, chat, botId)) return {};
    if (isBanned(tx, chat, botId)) throw refuse("chat", "banned");
    join(tx, chat, botId, JoinMethod.INVITE_ACCEPTED);
    if (bot.commands.length > 0) tellCommands(tx, idText(chat.id), botId);
    return {};
  },

  registerBotCommands(call, { botUserId, commands }) {
    const { tx, me } = call;
    const botId = idText(botUserId);
    // Also the program itself may say what it understands.
    const bot = botId === me ? tx.tables.bots.get(me) : requireMine(call, botUserId);
    if (!bot) throw notFound("bot");
    const owner = tx.database.one<{ owner: string }>("SELECT owner FROM bots WHERE id = ?", botId);
    tx.tables.bots.put({ ...bot, commands: readCommands(botId, commands) }, owner?.owner);
    for (const chat of chatsOfMember(tx, botId).filter((one) => !one.parentChatId)) {
      tellCommands(tx, idText(chat.id), botId);
    }
    return {};
  },

  getBotCursors: ({ tx, me }) => ({
    cursors: tx.database.all<{ streamKey: string; cursor: Uint8Array }>(
      "SELECT stream AS streamKey, cursor FROM bot_cursors WHERE bot = ? ORDER BY stream",
      me,
    ),
  }),

  commitBotCursors({ tx, me }, { cursors }) {
    for (const { streamKey, cursor } of cursors) {
      if (streamKey.length > LONGEST_KEY || cursor.length > LONGEST_CURSOR) {
        throw invalid("the cursor belongs to no stream");
      }
      const sql = "INSERT OR REPLACE INTO bot_cursors (bot, stream, cursor) VALUES (?, ?, ?)";
      tx.database.run(sql, me, streamKey, cursor);
    }
    return {};
  },
});
