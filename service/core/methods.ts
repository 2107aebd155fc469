import {
  create,
  type DescMessage,
  type DescService,
  type Message,
  type MessageInitShape,
  type MessageShape,
  toBinary,
} from "@bufbuild/protobuf";
import { type EntityBundle, EntityBundleSchema } from "@proto/ulmera/v1/events/events_pb";
import { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { CallService } from "@proto/ulmera/v1/rpc/call_pb";
import { MediaService } from "@proto/ulmera/v1/rpc/media_pb";
import { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { methodPath } from "@/wire/frames";
import { bundleFor } from "../records/bundle";
import { readRequest } from "../rpc/requests";
import type { Engine } from "./engine";
import { notForGuests, unauthenticated, unimplemented } from "./refusals";
import type { Transaction } from "./transaction";
import type { Steps, Turns } from "./turns";

/** Who calls, as the access token says. */
export type Caller = { userId: string; sessionId: string; kind: "user" | "bot" | "guest" };

type CallBase = {
  /** The caller's user id; empty for the few methods that answer without a token. */
  me: string;
  caller: Caller | null;
  /** "http://host:port" as the caller reached the service: the base of addresses handed out. */
  origin: string;
};
/** A call that works inside one transaction, from the first read to the last write. */
export type Call = CallBase & { tx: Transaction };
/** A call that has to wait for something. It changes data only through `transact`. */
export type WaitingCall = CallBase & { transact: Engine["transact"] };
/** A call that looks at so much that others have to be served meanwhile. Each look is of one moment. */
export type LongCall = CallBase & { look: Engine["look"] };

type Command<Request extends DescMessage, Answer extends DescMessage> = (
  call: Call,
  request: MessageShape<Request>,
) => MessageInitShape<Answer>;

type Waiting<Request extends DescMessage, Answer extends DescMessage> = {
  waiting: (call: WaitingCall, request: MessageShape<Request>) => Promise<MessageInitShape<Answer>>;
};

type Long<Request extends DescMessage, Answer extends DescMessage> = {
  steps: (call: LongCall, request: MessageShape<Request>) => Steps<MessageInitShape<Answer>>;
};

type Handler<Request extends DescMessage, Answer extends DescMessage> =
  Command<Request, Answer> | Waiting<Request, Answer> | Long<Request, Answer>;

type UnaryHandler<Method> = Method extends {
  methodKind: "unary";
  input: infer Request extends DescMessage;
  output: infer Answer extends DescMessage;
}
  ? Handler<Request, Answer>
  : never;

/** What a room of the service offers: some methods of one service, by their names. */
export type Handlers<Service extends DescService> = {
  [Name in keyof Service["method"]]?: UnaryHandler<Service["method"][Name]>;
};

type Entry = {
  input: DescMessage;
  output: DescMessage;
  handler: Handler<DescMessage, DescMessage> | undefined;
};

/** Answer without a token; everything else needs one. */
const openToAll = new Set([
  "/ulmera.v1.rpc.InviteService/PreviewLink",
  "/ulmera.v1.rpc.CallService/JoinCallAsGuest",
]);

/** All that guests of a call may do. */
const openToGuests = new Set(
  [
    SyncService.method.getTimelineState,
    TimelineService.method.getHistory,
    TimelineService.method.sendMessage,
    TimelineService.method.setReactions,
    TimelineService.method.markRead,
    TimelineService.method.setTyping,
    MediaService.method.getDownloadURL,
    CallService.method.joinCallAsGuest,
    CallService.method.leaveCall,
    CallService.method.updateSelf,
    CallService.method.playSound,
  ].map(methodPath),
);

/** All unary methods by their paths. */
export class MethodTable {
  readonly #engine: Engine;
  readonly #entries = new Map<string, Entry>();

  constructor(engine: Engine) {
    this.#engine = engine;
  }

  /** Knows every method of a service; those without a handler answer that they aren't here yet. */
  add<Service extends DescService>(service: Service, ...rooms: Handlers<Service>[]): void {
    for (const method of service.methods) {
      if (method.methodKind !== "unary") continue;
      const owner = rooms.find((room) => method.localName in room);
      const handler = owner?.[method.localName as keyof typeof owner] as Entry["handler"];
      this.#entries.set(methodPath(method), {
        input: method.input,
        output: method.output,
        handler,
      });
    }
  }

  get turns(): Turns {
    return this.#engine.turns;
  }

  has(path: string): boolean {
    return this.#entries.has(path);
  }

  /** Runs a method. A command has done its work when this returns; others take longer. */
  call(
    path: string,
    payload: Uint8Array,
    caller: Caller | null,
    origin: string,
  ): Uint8Array | Promise<Uint8Array> {
    const entry = this.#entries.get(path);
    if (!entry?.handler) throw unimplemented();
    if (!caller && !openToAll.has(path)) throw unauthenticated();
    if (caller?.kind === "guest" && !openToGuests.has(path)) throw notForGuests();
    const { input, output, handler } = entry;
    const request = readRequest(input, payload);
    const base: CallBase = { me: caller?.userId ?? "", caller, origin };
    if (typeof handler === "function") {
      return this.#engine.transact((tx) => encode(tx, output, handler({ ...base, tx }, request)));
    }
    const look: Engine["look"] = (at) => this.#engine.look(at);
    if ("steps" in handler) {
      return this.turns
        .run(base.me, handler.steps({ ...base, look }, request))
        .then((answer) => look((tx) => encode(tx, output, answer)));
    }
    const transact: Engine["transact"] = (work) => this.#engine.transact(work);
    return handler
      .waiting({ ...base, transact }, request)
      .then((answer) => transact((tx) => encode(tx, output, answer)));
  }
}

/** Adds the records that the answer names, where the schema has a place for them. */
function encode(
  tx: Transaction,
  schema: DescMessage,
  init: MessageInitShape<DescMessage>,
): Uint8Array {
  const answer = create(schema, init);
  if (schema.field.bundle?.message === EntityBundleSchema) {
    const holder = answer as Message & { bundle?: EntityBundle };
    const named = bundleFor(tx.tables, schema, answer);
    holder.bundle = {
      ...named,
      chats: holder.bundle?.chats ?? [],
      participants: holder.bundle?.participants ?? [],
    };
  }
  return toBinary(schema, answer);
}
