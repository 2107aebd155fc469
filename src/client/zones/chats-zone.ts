/*
 * Carries out what the user does with chats, topics, members, roles and folders, and writes the
 * service's answers into the world's tables. The tables change only after an answer, so a refused
 * request leaves them as they were. The sync engine follows a chat from openChat on, and dropChat
 * ends that after leaving or deleting. Role changes go through the same applier as stream events.
 * Members are one list per chat, and the user's own row is kept a second time in chatMe, so both
 * have to be written when it changes.
 */
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import {
  ChatKind,
  type ChatParticipant,
  type ChatPermission,
  ChatUserSettingsSchema,
  FolderSchema,
  type JoinPolicy,
} from "@proto/ulmera/v1/domain/chat_pb";
import type { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { ChatStreamEventSchema } from "@proto/ulmera/v1/events/events_pb";
import type {
  ListBansResponse,
  ListParticipantsResponse,
  SearchChatsResponse,
} from "@proto/ulmera/v1/rpc/chat_pb";
import { NIL_UUID, uuidFromString, uuidToString } from "@/schema/ids";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import type { SyncEngine } from "../sync/sync-engine";
import { applyChatEvent } from "../world/appliers/chat-events";
import { withMembers } from "../world/members";
import { upsertIfChanged, type World } from "../world/world";
import { absorbChat, absorbRecord, introduced } from "./answers";
import { fileRefOf, optionalFileRef } from "./file-refs";
import { patchField, patchId } from "./patch-field";
import { expectRecord, type RunOperation, zoneOperations } from "./zone-operation";

/** Mutes a chat for good. */
export const MUTE_FOREVER = 9_223_372_036_854_775_807n;

/**
 * NewChat takes its kinds from these keys, so a kind added here is open to callers at once.
 */
const CREATE_CHAT_KIND = {
  group: ChatKind.GROUP,
  channel: ChatKind.CHANNEL,
  forum: ChatKind.FORUM,
};

export type NewChat = {
  kind: keyof typeof CREATE_CHAT_KIND;
  title: string;
  about?: string;
  handle?: string;
  joinPolicy?: JoinPolicy;
  /**
   * Null, an absent id and an empty one all mean a chat without a picture.
   */
  avatarFileId?: string | null;
  /**
   * Left out, it counts as an empty list and nobody is invited.
   */
  inviteUserIds?: readonly string[];
};

/** What is absent stays; null clears, and so does an empty text. */
export type ChatPatch = {
  title?: string;
  about?: string;
  avatarFileId?: string | null;
  handle?: string;
  joinPolicy?: JoinPolicy;
  signatures?: boolean;
  tabs?: boolean;
  iconColor?: number;
  sortRank?: number;
  isClosed?: boolean;
  isHidden?: boolean;
  soundpackId?: string | null;
  /**
   * Both parts go out together, so whoever changes one has to send the present value of the other
   * as well.
   */
  contentPolicy?: { forbidden: ContentKind[]; forbidForwardsOut: boolean };
};

/** Chats, their members and roles, and how the user keeps them. */
export class ChatsZone {
  /**
   * Hands each operation the options for its request. Create and join also take the operation
   * itself, to run the opening of the chat as part of it.
   */
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["chat"],
    private readonly engine: Pick<
      SyncEngine,
      "openChat" | "closeChat" | "dropChat" | "showChat" | "hideChat"
    >,
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("chats", telemetry);
  }

  /** The new chat's id, once the chat is followed. */
  create({ kind, avatarFileId, inviteUserIds = [], ...texts }: NewChat): Promise<string> {
    return this.#run("create", async (options, operation) => {
      const request = {
        ...texts,
        kind: CREATE_CHAT_KIND[kind],
        avatarFile: avatarFileId ? fileRefOf(this.world, avatarFileId) : undefined,
        inviteUserIds: inviteUserIds.map(uuidFromString),
      };
      const { chat } = await this.rpc.createChat(request, options);
      // Without a chat in the echo there is no id to open or to return, so the operation ends here
      // with an error.
      const chatId = expectRecord(absorbChat(this.world, chat), "create echo without chat");
      // Awaited, so the caller gets the id only when the chat is open. The chat exists at the
      // service before this line, and a failure here doesn't undo that.
      await operation.run(() => this.engine.openChat(chatId));
      return chatId;
    });
  }

  /** The new topic's id. It is followed as soon as the service counts the user in. */
  createTopic(
    forumId: string,
    title: string,
    iconColor?: number,
    avatarFileId?: string | null,
  ): Promise<string> {
    return this.#run("createTopic", async (options) => {
      const request = {
        forumId: uuidFromString(forumId),
        title,
        iconColor,
        avatarFile: avatarFileId ? fileRefOf(this.world, avatarFileId) : undefined,
      };
      const { topic } = await this.rpc.createTopic(request, options);
      // Unlike create, this stores the topic without opening it.
      return expectRecord(absorbChat(this.world, topic), "topic echo without chat");
    });
  }

  update(chatId: string, { avatarFileId, soundpackId, ...fields }: ChatPatch): Promise<void> {
    return this.#run("update", async (options) => {
      // The picture and the soundpack are taken apart from the other fields because they can be
      // null, which has to be turned into a form that the request can carry.
      const request = {
        ...fields,
        chatId: uuidFromString(chatId),
        avatarFile: optionalFileRef(this.world, avatarFileId),
        soundpackId: patchId(soundpackId),
      };
      absorbChat(this.world, (await this.rpc.updateChat(request, options)).chat);
    });
  }

  /** Deletes the chat for everybody. */
  delete(chatId: string): Promise<void> {
    return this.#run("delete", async (options) => {
      await this.rpc.deleteChat({ chatId: uuidFromString(chatId) }, options);
      // Comes after the request, so a chat that the service refuses to delete stays followed.
      this.engine.dropChat(chatId);
    });
  }

  join(chatId: string): Promise<void> {
    return this.#run("join", async (options, operation) => {
      const { chat, me } = await this.rpc.joinChat({ chatId: uuidFromString(chatId) }, options);
      absorbChat(this.world, chat);
      // Stored before the chat is opened. If the answer brings no membership, the row in chatMe
      // stays as it was.
      if (me) this.world.tables.chatMe.setKey(chatId, me);
      await operation.run(() => this.engine.openChat(chatId));
    });
  }

  leave(chatId: string): Promise<void> {
    return this.#run("leave", async (options) => {
      await this.rpc.leaveChat({ chatId: uuidFromString(chatId) }, options);
      // The chat is dropped, not just closed: its row and its message window have to go, or a
      // later join would meet the old ones.
      this.engine.dropChat(chatId);
    });
  }

  /** The chat is on screen; each call is ended by one of `hide`. */
  show(chatId: string): Promise<void> {
    return this.#run("show", () => {
      // Marks the chat as shown without waiting for it to open; the promise resolves only with the
      // opening.
      this.engine.showChat(chatId);
      return this.engine.openChat(chatId);
    });
  }

  hide(chatId: string): Promise<void> {
    return this.#run("hide", async () => {
      this.engine.hideChat(chatId);
      this.engine.closeChat(chatId);
    });
  }

  /**
   * Kicking, banning and unbanning only ask the service. None of them touches the stored list of
   * members.
   */
  kick(chatId: string, userId: string): Promise<void> {
    return this.#run("kick", async (options) => {
      await this.rpc.kickParticipant(memberOf(chatId, userId), options);
    });
  }

  ban(chatId: string, userId: string): Promise<void> {
    return this.#run("ban", async (options) => {
      await this.rpc.banParticipant(memberOf(chatId, userId), options);
    });
  }

  unban(chatId: string, userId: string): Promise<void> {
    return this.#run("unban", async (options) => {
      await this.rpc.unbanParticipant(memberOf(chatId, userId), options);
    });
  }

  listBans(chatId: string, cursor?: Uint8Array): Promise<ListBansResponse> {
    return this.#run("listBans", (options) => {
      const request = { chatId: uuidFromString(chatId), page: { cursor } };
      // The bans go to the caller and get no list in the tables here, so the caller also has to
      // keep the cursor for the next page.
      return introduced(this.world, this.rpc.listBans(request, options));
    });
  }

  /** The first page begins the chat's list of members anew, further ones go on with it. */
  listParticipants(
    chatId: string,
    cursor?: Uint8Array,
    limit = 0,
  ): Promise<ListParticipantsResponse> {
    return this.#run("listParticipants", async (options) => {
      const request = { chatId: uuidFromString(chatId), page: { cursor, limit } };
      const answer = await introduced(this.world, this.rpc.listParticipants(request, options));
      const { participants } = this.world.tables;
      // An absent or empty cursor means the first page and drops what was listed. With A and B
      // stored, a further page with C gives A, B and C, while a first page with A and B gives just
      // these two. Asking for the same page twice doubles nobody.
      const known = cursor?.length ? (participants.get(chatId) ?? []) : [];
      participants.setKey(chatId, withMembers(known, answer.participants));
      return answer;
    });
  }

  /** Only chats of the user are stored: every stored one is a row of the chat list. */
  search(query: string, cursor?: Uint8Array): Promise<SearchChatsResponse> {
    return this.#run("search", async (options) => {
      const answer = await this.rpc.searchChats({ query, page: { cursor } }, options);
      for (const { chat, isMember } of answer.hits) {
        const isKnown = this.world.tables.chats.has(uuidToString(chat?.id) ?? "");
        // A chat that is stored already is renewed even if the hit doesn't count the user as a
        // member. Of two hits, one the user's own and one foreign and unknown, only the first is
        // stored.
        if (isMember || isKnown) absorbChat(this.world, chat);
      }
      // Covers the hits that were left out above too, so their pictures can be found although they
      // have no row.
      this.world.storeFiles(answer.avatarFiles);
      return answer;
    });
  }

  /** The user's own name in this chat; null takes it back. */
  setNickname(chatId: string, nickname: string | null): Promise<void> {
    return this.#run("setNickname", async (options) => {
      // Here an absent name is what clears, unlike in ChatPatch, where absent means unchanged.
      const request = { chatId: uuidFromString(chatId), nickname: nickname ?? undefined };
      this.#noteIfOwn(chatId, (await this.rpc.setNickname(request, options)).me);
    });
  }

  /** Without a role id the role is a new one. Gives its id. */
  upsertRole(
    chatId: string,
    role: {
      roleId?: string | null;
      name: string;
      color: number;
      mentionable?: boolean;
      permissions: ChatPermission[];
    },
  ): Promise<string> {
    return this.#run("upsertRole", async (options) => {
      const { roleId, ...fields } = role;
      // The request carries a role id in any case; the nil id says that the role is new.
      const request = {
        ...fields,
        chatId: uuidFromString(chatId),
        roleId: uuidFromString(roleId ?? NIL_UUID),
      };
      const { role: stored } = await this.rpc.upsertRole(request, options);
      // Checked before the change is applied, so an echo without a role leaves the stored roles
      // alone.
      const id = expectRecord(uuidToString(stored?.id), "role echo without role");
      // A known role is replaced in its place, a new one is added: renaming the first of Guide and
      // Cook to Leader gives Leader, Cook.
      this.#apply(chatId, { case: "roleUpserted", value: { role: stored } });
      return id;
    });
  }

  deleteRole(chatId: string, roleId: string): Promise<void> {
    return this.#run("deleteRole", async (options) => {
      const request = { chatId: uuidFromString(chatId), roleId: uuidFromString(roleId) };
      await this.rpc.deleteRole(request, options);
      // The service's answer isn't read here, so the change is built from the id that was asked
      // for.
      this.#apply(chatId, { case: "roleDeleted", value: { roleId: request.roleId } });
    });
  }

  /** Gives a member exactly these roles. */
  assignRoles(chatId: string, userId: string, roleIds: readonly string[]): Promise<void> {
    return this.#run("assignRoles", async (options) => {
      const request = { ...memberOf(chatId, userId), roleIds: roleIds.map(uuidFromString) };
      const { participant } = await this.rpc.assignRoles(request, options);
      // The service has taken the roles by now; without a participant in the answer there is just
      // nothing to store.
      if (!participant) return;
      const { participants } = this.world.tables;
      // If no members were listed yet, this begins a list with one person. A stored list is
      // therefore no proof that all members are in it.
      participants.setKey(chatId, withMembers(participants.get(chatId) ?? [], [participant]));
      // Without this, chatMe would keep the user's old roles while the list of members shows the
      // new ones.
      this.#noteIfOwn(chatId, participant);
    });
  }

  transferOwnership(chatId: string, toUserId: string): Promise<void> {
    return this.#run("transferOwnership", async (options) => {
      const request = { chatId: uuidFromString(chatId), toUserId: uuidFromString(toUserId) };
      // Only the chat itself is renewed from the answer; the rows of the old and the new owner
      // stay as they are.
      absorbChat(this.world, (await this.rpc.transferOwnership(request, options)).chat);
    });
  }

  /** Without a folder id the folder is a new one. Gives its id. */
  upsertFolder(folder: {
    folderId?: string | null;
    title: string;
    emoji?: string;
    ord: number;
    chatIds: readonly string[];
  }): Promise<string> {
    return this.#run("upsertFolder", async (options) => {
      const { folderId, chatIds, ...fields } = folder;
      // As with roles, the nil id asks for a new folder, and the stored id is read from the
      // answer.
      const request = {
        ...fields,
        folderId: uuidFromString(folderId ?? NIL_UUID),
        chatIds: chatIds.map(uuidFromString),
      };
      const answer = await this.rpc.upsertFolder(request, options);
      const id = absorbRecord(this.world.tables.folders, FolderSchema, answer.folder);
      return expectRecord(id, "folder echo without folder");
    });
  }

  deleteFolder(folderId: string): Promise<void> {
    return this.#run("deleteFolder", async (options) => {
      await this.rpc.deleteFolder({ folderId: uuidFromString(folderId) }, options);
      // Removed once the service has agreed, so a failed request keeps the folder in the table.
      this.world.tables.folders.delKey(folderId);
    });
  }

  /** How the user keeps the chat; a muting of null ends it. */
  updateChatSettings(
    chatId: string,
    patch: { mutedUntilMs?: bigint | number | null; pinned?: boolean; isArchived?: boolean },
  ): Promise<void> {
    return this.#run("updateChatSettings", async (options) => {
      // The spread comes first so that the converted muting replaces the raw one. BigInt throws
      // for a fraction such as 1.5. MUTE_FOREVER has to stay a bigint, since it is far above 2^53
      // and a number can't hold it exactly.
      const request = {
        ...patch,
        chatId: uuidFromString(chatId),
        mutedUntilMs: patchField(patch.mutedUntilMs, 0, BigInt),
      };
      const { settings } = await this.rpc.updateChatUserSettings(request, options);
      // An answer without settings leaves the stored ones untouched.
      if (!settings) return;
      upsertIfChanged(this.world.tables.chatSettings, ChatUserSettingsSchema, chatId, settings);
    });
  }

  /** The same change comes as an event too: whichever is first, the other one changes nothing. */
  #apply(chatId: string, kind: MessageInitShape<typeof ChatStreamEventSchema>["kind"]): void {
    // The applier gets nothing but the world and the event, so the chat's id has to be part of the
    // event.
    const event = create(ChatStreamEventSchema, { chatId: uuidFromString(chatId), kind });
    applyChatEvent(this.world, event);
  }

  /**
   * Passes over everybody but the user: chatMe holds the user's own row for each chat, and another
   * member's row there would show the user with that person's roles.
   */
  #noteIfOwn(chatId: string, participant: ChatParticipant | undefined): void {
    if (participant && uuidToString(participant.userId) === this.world.selfId.get()) {
      this.world.tables.chatMe.setKey(chatId, participant);
    }
  }
}

/**
 * Stands below the class, which works because the methods read it only when they are called, after
 * the module has run. A static initializer of the class couldn't use it.
 */
const memberOf = (chatId: string, userId: string) => ({
  chatId: uuidFromString(chatId),
  userId: uuidFromString(userId),
});
