import {
  type SyncRequest,
  SyncRequestSchema,
  SyncService,
} from "@proto/ulmera/v1/events/service_pb";
import type { Frame } from "@proto/wsproto/transport/v1/transport_pb";
import { CreditedSender, CreditReturner } from "@/wire/flow-control";
import { methodPath } from "@/wire/frames";
import { PACKING, PACKING_HEADER } from "@/wire/packing";
import type { Caller, MethodTable } from "../core/methods";
import { invalid, refuse, unauthenticated, unimplemented } from "../core/refusals";
import type { AccessTokens } from "../identity/tokens";
import type { SyncHub } from "../sync/hub";
import type { SyncStream } from "../sync/sync-stream";
import type { CallLine } from "./call-line";
import type { Answer, Gate } from "./gate";
import { inParts } from "./long-subscription";
import { packed, WORTH_PACKING } from "./packing";
import { readRequest } from "./requests";

/** What calls need of the service. */
export type RpcService = {
  methods: MethodTable;
  hub: SyncHub;
  tokens: AccessTokens;
  gate?: Gate;
};

/** The receiving end of one call. */
export type OpenCall = {
  /** A promise when the answer takes longer: done once it was given. */
  message(payload: Uint8Array): Promise<void> | undefined;
  halfClose(): void;
  /** Also of nothing, when a line that was full has room again. */
  grant(bytes: number): void;
};

const syncPath = methodPath(SyncService.method.sync);
/**
 * The one answer that is packed. It names its place in the logs, so that what happens meanwhile comes
 * again; any other would come behind newer events and undo them.
 */
const statePath = methodPath(SyncService.method.getUserState);

/** Who calls; null without a token. A token that doesn't count refuses the call, whatever it is. */
export function callerOf(tokens: AccessTokens, { authorization }: Frame["headers"]): Caller | null {
  if (authorization === undefined) return null;
  const caller = tokens.readToken(authorization.replace(/^Bearer /, ""));
  if (!caller) throw unauthenticated();
  if (tokens.isRevoked(caller.sessionId)) throw refuse("auth", "sessionRevoked");
  return caller;
}

export function openCall(
  service: RpcService,
  { method, headers }: Frame,
  caller: Caller | null,
  origin: string,
  line: CallLine,
): OpenCall {
  const { methods, hub, gate } = service;
  if (method === syncPath) {
    if (!caller) throw unauthenticated();
    return new SyncCall(hub, caller, line, gate);
  }
  if (!methods.has(method)) throw unimplemented();
  const run = (request: Uint8Array) => {
    const call = () => methods.call(method, request, caller, origin);
    return gate ? gate.answer(method, caller, request, call) : call();
  };
  const takesPacked = method === statePath && headers[PACKING_HEADER] === PACKING;
  const pack = (answer: Uint8Array) => methods.turns.run(caller?.userId ?? line, packed(answer));
  return new UnaryCall(run, line, takesPacked ? pack : null);
}

type Pack = (answer: Uint8Array) => Promise<Uint8Array>;

/** Runs at its one message and doesn't wait for the client to close its side. */
class UnaryCall implements OpenCall {
  readonly #run: (request: Uint8Array) => Answer;
  readonly #line: CallLine;
  readonly #pack: Pack | null;
  #hasRequest = false;

  constructor(run: (request: Uint8Array) => Answer, line: CallLine, pack: Pack | null) {
    this.#run = run;
    this.#line = line;
    this.#pack = pack;
  }

  message(request: Uint8Array): Promise<void> | undefined {
    if (this.#hasRequest) {
      this.#line.fail(invalid("only one request is taken"));
      return;
    }
    this.#hasRequest = true;
    try {
      const answer = this.#run(request);
      if (answer instanceof Promise || this.#isPacked(answer)) return this.#answerLater(answer);
      this.#send(answer);
    } catch (error) {
      this.#line.fail(error);
    }
  }

  halfClose(): void {
    if (!this.#hasRequest) this.#line.fail(invalid("there is no request"));
  }

  /** One answer always fits into the credit that a call begins with. */
  grant(): void {}

  #isPacked(answer: Uint8Array): boolean {
    return this.#pack !== null && answer.length >= WORTH_PACKING;
  }

  async #answerLater(waited: Answer): Promise<void> {
    try {
      const answer = await waited;
      if (this.#pack && this.#isPacked(answer)) {
        const packed = await this.#pack(answer);
        this.#line.head({ [PACKING_HEADER]: PACKING });
        this.#send(packed);
      } else this.#send(answer);
    } catch (error) {
      this.#line.fail(error);
    }
  }

  #send(payload: Uint8Array): void {
    this.#line.send(payload);
    this.#line.end();
  }
}

class SyncCall implements OpenCall {
  readonly #line: CallLine;
  readonly #caller: Caller;
  readonly #gate: Gate | undefined;
  readonly #sender: CreditedSender;
  readonly #returner: CreditReturner;
  readonly #stream: SyncStream;

  constructor(hub: SyncHub, caller: Caller, line: CallLine, gate?: Gate) {
    this.#line = line;
    this.#caller = caller;
    this.#gate = gate;
    const sender = new CreditedSender((message) => line.send(message));
    this.#sender = sender;
    this.#returner = new CreditReturner((bytes) => line.grant(bytes));
    const stream = hub.open(caller, {
      get credit() {
        return line.isFull ? 0 : sender.credit;
      },
      send: (message) => sender.send(message),
      fail: (error) => line.fail(error),
    });
    this.#stream = stream;
    line.onEnd(() => hub.close(stream));
  }

  message(payload: Uint8Array): undefined {
    this.#returner.read(payload.length);
    try {
      this.#stream.receive(...inParts(payload).map((part) => () => this.#read(part)));
    } catch (error) {
      this.#line.fail(error);
    }
  }

  #read(payload: Uint8Array): SyncRequest {
    const request = readRequest(SyncRequestSchema, payload);
    return this.#gate ? this.#gate.change(request, this.#caller) : request;
  }

  halfClose(): void {
    this.#line.end();
  }

  grant(bytes: number): void {
    this.#sender.grant(bytes);
    this.#stream.sendWaiting();
  }
}
