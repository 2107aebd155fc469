import { SyncRequestSchema, SyncService } from "@proto/ulmera/v1/events/service_pb";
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
  message(payload: Uint8Array): void;
  halfClose(): void;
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

  message(request: Uint8Array): void {
    if (this.#hasRequest) {
      this.#line.fail(invalid("only one request is taken"));
      return;
    }
    this.#hasRequest = true;
    try {
      const answer = this.#run(request);
      if (answer instanceof Promise) {
        answer.then(
          (waited) => this.#answer(waited),
          (error) => this.#line.fail(error),
        );
      } else this.#answer(answer);
    } catch (error) {
      this.#line.fail(error);
    }
  }

  halfClose(): void {
    if (!this.#hasRequest) this.#line.fail(invalid("there is no request"));
  }

  /** One answer always fits into the credit that a call begins with. */
  grant(): void {}

  #answer(answer: Uint8Array): void {
    if (this.#pack && answer.length >= WORTH_PACKING) {
      this.#pack(answer).then(
        (packed) => {
          this.#line.head({ [PACKING_HEADER]: PACKING });
          this.#send(packed);
        },
        (error) => this.#line.fail(error),
      );
    } else this.#send(answer);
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
        return sender.credit;
      },
      send: (message) => sender.send(message),
      fail: (error) => line.fail(error),
    });
    this.#stream = stream;
    line.onEnd(() => hub.close(stream));
  }

  message(payload: Uint8Array): void {
    this.#returner.read(payload.length);
    try {
      const request = readRequest(SyncRequestSchema, payload);
      this.#stream.receive(this.#gate ? this.#gate.change(request, this.#caller) : request);
    } catch (error) {
      this.#line.fail(error);
    }
  }

  halfClose(): void {
    this.#line.end();
  }

  grant(bytes: number): void {
    this.#sender.grant(bytes);
    this.#stream.sendWaiting();
  }
}
