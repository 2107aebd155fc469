import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { ResolveHandleResponseSchema } from "@proto/ulmera/v1/rpc/user_pb";
import { vi } from "vitest";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { emptyWindow } from "@/client/world/timeline-window";
import { World } from "@/client/world/world";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";

/** The page's client, with nothing behind it: a test writes what it knows and what it answers. */
export class TestClient {
  readonly selfId = randomUuid();
  readonly world = new World();
  readonly chats = {
    show: vi.fn(async (_chatId: string) => {}),
    hide: vi.fn(async (_chatId: string) => {}),
    listParticipants: vi.fn(async (_chatId: string) => {}),
  };
  readonly timeline = {
    open: vi.fn(async (_timelineId: string) => {}),
    loadHistory: vi.fn(async (_timelineId: string, _query: object) => {}),
  };
  readonly invites = { previewLink: vi.fn(async (_secret: string): Promise<object> => ({})) };
  readonly users = {
    getUsers: vi.fn(async (_userIds: readonly string[]) => {}),
    /** Knows the people and chats that `give` was called for. */
    resolveHandle: vi.fn(async (handle: string) => {
      const owner = this.#owners.get(handle.toLowerCase());
      if (!owner) throw new Error("nobody has this handle");
      return create(ResolveHandleResponseSchema, { owner });
    }),
  };
  readonly presence = { setInterest: vi.fn() };
  readonly onSuperseded = vi.fn((_listener: () => void) => () => {});
  readonly #owners = new Map<string, HandleOwner>();

  constructor() {
    this.world.selfId.set(this.selfId);
    clientAtom.set(this.asClient());
  }

  get stores() {
    const { tables, selfId, connection } = this.world;
    return { ...tables, selfId, connection };
  }

  readonly #client = { ...this, stores: this.stores } as unknown as UlmeraClient;
  asClient(): UlmeraClient {
    return this.#client;
  }

  /** Lets a handle be found that the client itself doesn't know. */
  give(handle: string, owner: HandleOwner): void {
    this.#owners.set(handle.toLowerCase(), owner);
  }

  /** A chat of the user. Gives its id. */
  addChat(fields: MessageInitShape<typeof ChatSchema> = {}): string {
    const chat = makeChat(fields);
    this.world.tables.chats.setKey(idOf(chat), chat);
    return idOf(chat);
  }

  /** Messages with these ids, by the id of the thread that each belongs to, if any. */
  addMessages(timelineId: string, threads: Readonly<Record<number, bigint | undefined>>): void {
    const messages = Object.entries(threads).map(([msgId, threadRootMsgId]) =>
      create(MessageSchema, { msgId: BigInt(msgId), threadRootMsgId }),
    );
    const window = { ...emptyWindow(), slices: [{ messages }], messages };
    this.world.tables.windows.setKey(timelineId, window);
  }
}

type HandleOwner = { case: "user"; value: User } | { case: "chat"; value: Chat };

export const idOf = ({ id }: Chat | User): string => uuidToString(id) ?? "";

export const makeChat = (fields: MessageInitShape<typeof ChatSchema> = {}): Chat =>
  create(ChatSchema, {
    id: uuidFromString(randomUuid()),
    timelineId: uuidFromString(randomUuid()),
    kind: ChatKind.GROUP,
    ...fields,
  });

export const makeUser = (fields: MessageInitShape<typeof UserSchema> = {}): User =>
  create(UserSchema, { id: uuidFromString(randomUuid()), ...fields });
