/*
 * Sends the user's own profile, settings, contacts and blocks, and the questions they ask about
 * other people, to the user service, and writes what comes back into the local world. The calls go
 * through one runner, which names the operation, hands over the call options and turns a failure
 * into an `UlmeraError`. Answers are written only after the service has replied, so a call that
 * fails adds, changes or removes no row here. Look-ups of people put the users and their pictures
 * into the world and also give the answer to the caller.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import {
  BlockSchema,
  ContactSchema,
  type PresenceMode,
  type User,
  UserSchema,
} from "@proto/ulmera/v1/domain/user_pb";
import { EntityBundleSchema } from "@proto/ulmera/v1/events/events_pb";
import type {
  HandleAvailability,
  ResolveHandleResponse,
  SearchUsersResponse,
  UpdateSettingsRequestSchema,
} from "@proto/ulmera/v1/rpc/user_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { upsertIfChanged, type World } from "../world/world";
import { absorbRecord } from "./answers";
import { optionalFileRef } from "./file-refs";
import { type RunOperation, zoneOperations } from "./zone-operation";

/** What is absent stays as it is. */
export type SettingsPatch = Omit<
  MessageInitShape<typeof UpdateSettingsRequestSchema>,
  "$typeName" | "$unknown" | "notifyEmailKinds"
> & { notifyEmailKinds?: NotificationKind[] };

/** The user's own profile and settings, and what they find and keep of other people. */
export class UsersZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["user"],
    telemetry?: OperationTelemetry,
  ) {
    // "users" becomes the prefix of the recorded names, as in "users.setHandle". Without
    // `telemetry`, `zoneOperations` makes an `OperationTelemetry` of its own.
    this.#run = zoneOperations("users", telemetry);
  }

  /**
   * The operations on the profile, the handle, the presence and the status end here. `undefined`
   * is accepted because a message field of an answer may be missing.
   */
  absorbMe(me: User | undefined): void {
    absorbRecord(this.world.tables.users, UserSchema, me);
  }

  /** What is absent stays; null takes the picture away. */
  updateProfile(patch: {
    displayName?: string;
    bio?: string;
    avatarFileId?: string | null;
  }): Promise<void> {
    return this.#run("updateProfile", async (options) => {
      // The id is taken out because the request carries the picture as `avatarFile`. The texts are
      // spread as they came, so `{ bio: "Hiker" }` makes a request without a `displayName`.
      const { avatarFileId, ...texts } = patch;
      const request = { ...texts, avatarFile: optionalFileRef(this.world, avatarFileId) };
      this.absorbMe((await this.rpc.updateProfile(request, options)).me);
    });
  }

  setHandle(handle: string): Promise<void> {
    return this.#run("setHandle", async (options) => {
      this.absorbMe((await this.rpc.setHandle({ handle }, options)).me);
    });
  }

  /** Whether the user, one of their chats or a chat to come may take this handle. */
  checkHandle(
    handle: string,
    chatId?: string | null,
    forNewChat = false,
  ): Promise<{ verdict: HandleAvailability; untilMs: number | null }> {
    return this.#run("checkHandle", async (options) => {
      // An empty `chatId` counts as none, just like null, so `uuidFromString` isn't asked to read
      // it.
      const request = { handle, chatId: chatId ? uuidFromString(chatId) : undefined, forNewChat };
      const { verdict, untilMs } = await this.rpc.checkHandle(request, options);
      // The answer holds a bigint or nothing. Only `undefined` becomes null, so a time of 0 stays
      // 0.
      return { verdict, untilMs: untilMs === undefined ? null : Number(untilMs) };
    });
  }

  setPresence(mode: PresenceMode, untilMs?: number): Promise<void> {
    return this.#run("setPresence", async (options) => {
      // No end is sent as 0. `BigInt` throws on a fraction such as 1.5; inside the operation that
      // reaches the caller as a rejected promise with an `UlmeraError`.
      const request = { mode, untilMs: BigInt(untilMs ?? 0) };
      this.absorbMe((await this.rpc.setPresence(request, options)).me);
    });
  }

  /** Replaces the whole status: without emoji and text there is none. */
  setCustomStatus(status: { emoji?: string; text?: string; expiresAtMs?: number }): Promise<void> {
    return this.#run("setCustomStatus", async (options) => {
      // `expiresAtMs` has to follow the spread: it replaces the caller's number with the bigint
      // for the request, or with 0 when there is none.
      const request = { ...status, expiresAtMs: BigInt(status.expiresAtMs ?? 0) };
      this.absorbMe((await this.rpc.setCustomStatus(request, options)).me);
    });
  }

  updateSettings({ notifyEmailKinds: kinds, ...patch }: SettingsPatch): Promise<void> {
    return this.#run("updateSettings", async (options) => {
      // The list is wrapped in a message so that "no change" and "no kinds" stay apart:
      // `undefined` remains `undefined`, while `[]` is truthy and is sent as `{ kinds: [] }`.
      const request = { ...patch, notifyEmailKinds: kinds && { kinds } };
      const { settings } = await this.rpc.updateSettings(request, options);
      if (settings) this.world.settings.set(settings);
    });
  }

  addContact(userId: string, alias?: string): Promise<void> {
    return this.#run("addContact", async (options) => {
      const request = { userId: uuidFromString(userId), alias };
      const { contact } = await this.rpc.addContact(request, options);
      const key = uuidToString(contact?.contactUserId);
      // The row is keyed by the id in the answer, not by the argument, and an answer without a
      // contact writes nothing.
      if (contact) upsertIfChanged(this.world.tables.contacts, ContactSchema, key, contact);
    });
  }

  removeContact(userId: string): Promise<void> {
    return this.#run("removeContact", async (options) => {
      await this.rpc.removeContact({ userId: uuidFromString(userId) }, options);
      // The argument itself is the key here, so `userId` must be spelled as `uuidToString` spells
      // it, which is how `addContact` keyed the row.
      this.world.tables.contacts.delKey(userId);
    });
  }

  block(userId: string): Promise<void> {
    return this.#run("block", async (options) => {
      const { block } = await this.rpc.blockUser({ userId: uuidFromString(userId) }, options);
      const key = uuidToString(block?.blockedUserId);
      if (block) upsertIfChanged(this.world.tables.blocks, BlockSchema, key, block);
    });
  }

  unblock(userId: string): Promise<void> {
    return this.#run("unblock", async (options) => {
      await this.rpc.unblockUser({ userId: uuidFromString(userId) }, options);
      // As with contacts, the row goes only after the service has agreed, and `userId` must match
      // the key that `block` wrote.
      this.world.tables.blocks.delKey(userId);
    });
  }

  /** Whose handle this is. A chat that has it isn't stored: the user may not belong to it. */
  resolveHandle(handle: string): Promise<ResolveHandleResponse> {
    return this.#run("resolveHandle", async (options) => {
      const answer = await this.rpc.resolveHandle({ handle }, options);
      const { owner, avatarFile } = answer;
      // The picture is absorbed whoever the owner is, so that of a chat gets into the world
      // although the chat doesn't.
      this.#absorbPeople(
        owner.case === "user" ? [owner.value] : [],
        avatarFile ? [avatarFile] : [],
      );
      return answer;
    });
  }

  search(query: string, cursor?: Uint8Array): Promise<SearchUsersResponse> {
    return this.#run("search", async (options) => {
      const answer = await this.rpc.searchUsers({ query, page: { cursor } }, options);
      // A hit without a user adds nothing to this list, but it stays in the answer that the caller
      // gets.
      const users = answer.hits.flatMap(({ user }) => user ?? []);
      this.#absorbPeople(users, answer.avatarFiles);
      return answer;
    });
  }

  /** Gives those who exist. */
  getUsers(userIds: readonly string[]): Promise<User[]> {
    return this.#run("getUsers", async (options) => {
      const request = { userIds: userIds.map(uuidFromString) };
      const { users, avatarFiles } = await this.rpc.getUsers(request, options);
      this.#absorbPeople(users, avatarFiles);
      // The list follows the answer: a user who doesn't exist leaves no gap, so match by id and
      // not by position in `userIds`.
      return users;
    });
  }

  /** The chats that the user has to hand over or delete before their account can go. */
  deletionEligibility(): Promise<Chat[]> {
    return this.#run("deletionEligibility", async (options) => {
      return (await this.rpc.getAccountDeletionEligibility({}, options)).ownedChats;
    });
  }

  /**
   * People and their pictures go into one bundle, so the world takes both in a single `absorb`.
   */
  #absorbPeople(users: User[], files: MediaFile[]): void {
    this.world.absorb(create(EntityBundleSchema, { users, files }));
  }
}
