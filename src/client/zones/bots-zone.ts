import { create } from "@bufbuild/protobuf";
import { type BotCommand, BotCommandSchema } from "@proto/ulmera/v1/domain/bot_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import type { Bot } from "@proto/ulmera/v1/rpc/bot_pb";
import { ValueStore } from "@/lib/store/value-store";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import type { World } from "../world/world";
import { absorbRecord } from "./answers";
import { optionalFileRef } from "./file-refs";
import { expectRecord, type RunOperation, zoneOperations } from "./zone-operation";

const userIdOf = ({ user }: Bot): string | null => uuidToString(user?.id);

/** The bots that the user has made. A bot's token is only passed on, never kept. */
export class BotsZone {
  /** Null until it is loaded. */
  readonly myBots = new ValueStore<readonly Bot[] | null>(null);
  readonly #run: RunOperation;
  /** A bot made before the first load makes a list that isn't whole yet. */
  #isWhole = false;
  #isLoading = false;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["bot"],
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("bots", telemetry);
  }

  absorb(bot: Bot | undefined): void {
    if (!bot) return;
    absorbRecord(this.world.tables.users, UserSchema, bot.user);
    const others = (this.myBots.get() ?? []).filter((known) => userIdOf(known) !== userIdOf(bot));
    this.myBots.set([...others, bot].sort((a, b) => Number(a.createdAtMs - b.createdAtMs)));
  }

  patch(botUserId: string, change: (bot: Bot) => Bot): void {
    const bots = this.myBots.get();
    if (!bots) return;
    this.myBots.set(bots.map((bot) => (userIdOf(bot) === botUserId ? change(bot) : bot)));
  }

  /** Loads the list unless it is there or on its way. After a failure the next call tries again. */
  ensureLoaded(): void {
    if (!this.#isWhole && !this.#isLoading) this.#loadBehind();
  }

  load(): Promise<readonly Bot[]> {
    return this.#run("load", async (options) => {
      const { bots, avatarFiles } = await this.rpc.listMyBots({}, options);
      for (const { user } of bots) absorbRecord(this.world.tables.users, UserSchema, user);
      this.world.storeFiles(avatarFiles);
      this.#isWhole = true;
      this.myBots.set(bots);
      return bots;
    });
  }

  /** The new bot, with the token that its program signs in with. */
  create(params: {
    handle: string;
    displayName: string;
    bio?: string;
  }): Promise<{ bot: Bot; token: string }> {
    return this.#run("create", async (options) => {
      const { bot, token } = await this.rpc.createBot(params, options);
      const made = expectRecord(bot, "create echo without bot");
      this.absorb(made);
      if (!this.#isWhole) this.#loadBehind();
      return { bot: made, token };
    });
  }

  /** Ends the old token and gives the new one. */
  rotateToken(botUserId: string): Promise<string> {
    return this.#run("rotateToken", async (options) => {
      const request = { botUserId: uuidFromString(botUserId) };
      const { token } = await this.rpc.rotateBotToken(request, options);
      if (this.myBots.get()) this.#loadBehind();
      return token;
    });
  }

  /** What is absent stays; null takes the picture away. */
  update(patch: {
    botUserId: string;
    displayName?: string;
    bio?: string;
    avatarFileId?: string | null;
  }): Promise<void> {
    return this.#run("update", async (options) => {
      const { botUserId, avatarFileId, ...texts } = patch;
      const request = {
        ...texts,
        botUserId: uuidFromString(botUserId),
        avatarFile: optionalFileRef(this.world, avatarFileId),
      };
      const { user } = await this.rpc.updateBot(request, options);
      if (!user) return;
      absorbRecord(this.world.tables.users, UserSchema, user);
      this.patch(botUserId, (bot) => ({ ...bot, user }));
    });
  }

  delete(botUserId: string): Promise<void> {
    return this.#run("delete", async (options) => {
      await this.rpc.deleteBot({ botUserId: uuidFromString(botUserId) }, options);
      const rest = this.myBots.get()?.filter((bot) => userIdOf(bot) !== botUserId);
      if (rest) this.myBots.set(rest);
    });
  }

  addToChat(botUserId: string, chatId: string): Promise<void> {
    return this.#run("addToChat", async (options) => {
      const request = { botUserId: uuidFromString(botUserId), chatId: uuidFromString(chatId) };
      await this.rpc.addBotToChat(request, options);
    });
  }

  /** Replaces all commands of the bot. */
  registerCommands(
    botUserId: string,
    commands: readonly Pick<BotCommand, "name" | "description">[],
  ): Promise<void> {
    return this.#run("registerCommands", async (options) => {
      const id = uuidFromString(botUserId);
      const all = commands.map(({ name, description }) =>
        create(BotCommandSchema, { botUserId: id, name, description }),
      );
      await this.rpc.registerBotCommands({ botUserId: id, commands: all }, options);
      this.patch(botUserId, (bot) => ({ ...bot, commands: all }));
    });
  }

  /** How far a bot has read, by stream. */
  cursors(): Promise<Map<string, Uint8Array>> {
    return this.#run("cursors", async (options) => {
      const { cursors } = await this.rpc.getBotCursors({}, options);
      return new Map(cursors.map(({ streamKey, cursor }) => [streamKey, cursor]));
    });
  }

  commitCursors(places: ReadonlyMap<string, Uint8Array>): Promise<void> {
    return this.#run("commitCursors", async (options) => {
      const cursors = [...places]
        .filter(([, cursor]) => cursor.length > 0)
        .map(([streamKey, cursor]) => ({ streamKey, cursor }));
      if (cursors.length > 0) await this.rpc.commitBotCursors({ cursors }, options);
    });
  }

  /** Loads the list while nobody waits for it; what fails is tried again by `ensureLoaded`. */
  #loadBehind(): void {
    this.#isLoading = true;
    this.load()
      .catch(() => {})
      .finally(() => {
        this.#isLoading = false;
      });
  }
}
