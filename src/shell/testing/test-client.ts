import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type Chat, ChatKind, ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { ResolveHandleResponseSchema } from "@proto/ulmera/v1/rpc/user_pb";
import { type Mock, vi } from "vitest";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { WrittenTexts } from "@/client/drafts/written-texts";
import { PendingMessages } from "@/client/queue/pending-messages";
import { emptyWindow } from "@/client/world/timeline-window";
import { World } from "@/client/world/world";
import type { CallSession } from "@/derived/calls/call-session";
import { ValueStore } from "@/lib/store/value-store";
import { randomUuid, uuidFromString, uuidToString } from "@/schema/ids";
import { stillStores } from "./still-stores";

type ZoneName =
  | "activity"
  | "bots"
  | "calls"
  | "chats"
  | "device"
  | "events"
  | "feedback"
  | "invites"
  | "media"
  | "news"
  | "notifications"
  | "presence"
  | "timeline"
  | "users";

/** What was asked of an operation, and what it is to answer: at first nothing, but without fail. */
type Recorded<Operation> = Operation extends (...args: infer Args) => unknown
  ? Mock<(...args: Args) => unknown>
  : never;
type Zones = {
  readonly [Zone in ZoneName]: {
    readonly [Name in keyof UlmeraClient[Zone]]: Recorded<UlmeraClient[Zone][Name]>;
  };
};

/** Operations come into being when somebody calls them or looks at them. */
function recordedZone<Zone extends ZoneName>(): Zones[Zone] {
  const operations = new Map<string | symbol, Mock>();
  return new Proxy({} as Zones[Zone], {
    get(_, name) {
      const operation = operations.get(name) ?? vi.fn(async () => {});
      operations.set(name, operation);
      return operation;
    },
  });
}

/**
 * The page's client, with real stores and nothing behind it. A test writes what the client knows
 * into `stores`, gives operations their answers (`client.chats.leave.mockRejectedValue(error)`), and
 * sees what was asked (`client.chats.leave.mock.calls`).
 */
export class TestClient implements Zones {
  readonly selfId = randomUuid();
  readonly world = new World();
  readonly pending = new PendingMessages();
  readonly writtenTexts = new WrittenTexts();
  readonly hasUnstoredMessages = new ValueStore(false);
  readonly activity = recordedZone<"activity">();
  readonly bots = recordedZone<"bots">();
  readonly calls = recordedZone<"calls">();
  readonly chats = recordedZone<"chats">();
  readonly device = recordedZone<"device">();
  readonly events = recordedZone<"events">();
  readonly feedback = recordedZone<"feedback">();
  readonly invites = recordedZone<"invites">();
  readonly media = recordedZone<"media">();
  readonly news = recordedZone<"news">();
  readonly notifications = recordedZone<"notifications">();
  readonly presence = recordedZone<"presence">();
  readonly timeline = recordedZone<"timeline">();
  readonly users = recordedZone<"users">();
  /** This tab is the first, unless a test says otherwise. */
  readonly claimWord = vi.fn(async (_about: string) => true);
  readonly onSuperseded = vi.fn((_listener: (build: number) => void) => () => {});
  readonly stores = stillStores(this.world, this.pending);
  readonly #owners = new Map<string, HandleOwner>();
  readonly #client = {
    ...this,
    guestMode: false,
    withTelemetryContext: <Result>(_: object, work: () => Result) => work(),
  } as unknown as UlmeraClient;

  /** From now on the page's client. */
  constructor() {
    this.world.selfId.set(this.selfId);
    this.world.isRestored.set(true);
    this.world.loadedLists.set({ news: true, notifications: true });
    this.users.resolveHandle.mockImplementation(async (handle) => {
      const owner = this.#owners.get(handle.toLowerCase());
      if (!owner) throw new Error("nobody has this handle");
      return create(ResolveHandleResponseSchema, { owner });
    });
    clientAtom.set(this.#client);
  }

  readonly asClient = (): UlmeraClient => {
    return this.#client;
  };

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

export const makeCallSession = (fields: Partial<CallSession> = {}): CallSession => ({
  callId: randomUuid(),
  chatId: randomUuid(),
  communityId: randomUuid(),
  livekitToken: "token",
  livekitUrl: "ws://media",
  mediaPolicy: null,
  ...fields,
});
