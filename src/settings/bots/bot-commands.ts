import type { BotCommand } from "@proto/ulmera/v1/domain/bot_pb";

export type CommandText = Pick<BotCommand, "name" | "description">;

/** The commands as they are sent; null when a name can't be one. Rows without a name are none. */
export function commandsToSend(rows: readonly CommandText[]): CommandText[] | null {
  const commands = rows
    .map(({ name, description }) => ({
      name: name.trim().toLowerCase(),
      description: description.trim(),
    }))
    .filter(({ name }) => name !== "");
  return commands.every(({ name }) => /^[a-z0-9_]{1,32}$/.test(name)) ? commands : null;
}
