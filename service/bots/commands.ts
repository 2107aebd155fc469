import { create } from "@bufbuild/protobuf";
import { type BotCommand, BotCommandSchema } from "@proto/ulmera/v1/domain/bot_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { idOf, idText } from "../core/ids";
import { invalid } from "../core/refusals";
import { textOf } from "../core/texts";
import type { Transaction } from "../core/transaction";

const MOST = 100;
const DESCRIPTION = 256;

/** The commands of all bots in a chat. */
export const commandsIn = (tx: Transaction, chat: Chat): BotCommand[] =>
  tx.tables.bots
    .where("id IN (SELECT user FROM participants WHERE chat = ?) ORDER BY created", idText(chat.id))
    .flatMap(({ commands }) => commands);

/** What a bot wants to be called with, as it's kept. */
export function readCommands(botId: string, commands: readonly BotCommand[]): BotCommand[] {
  if (commands.length > MOST) throw invalid(`a bot has at most ${MOST} commands`);
  return commands.map(({ name, description }) => {
    if (!/^[a-z0-9_]{1,32}$/.test(name)) throw invalid("a command's name can't be used");
    const botUserId = idOf(botId);
    return create(BotCommandSchema, {
      botUserId,
      name,
      description: textOf(description, DESCRIPTION),
    });
  });
}

/** Tells a chat what a bot in it understands. */
export function tellCommands(tx: Transaction, chatId: string, botId: string): void {
  const commands = tx.tables.bots.get(botId)?.commands ?? [];
  tx.toChat(chatId, { case: "botCommandsUpdated", value: { botUserId: idOf(botId), commands } });
}
