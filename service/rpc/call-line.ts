import type { MessageInitShape } from "@bufbuild/protobuf";
import {
  type FrameSchema,
  Kind,
  type StatusSchema,
} from "@proto/wsproto/transport/v1/transport_pb";
import { StatusCode } from "@/wire/status-error";
import { Refusal } from "../core/refusals";

type FrameFields = Omit<MessageInitShape<typeof FrameSchema>, "streamId" | "$typeName">;

/** What the service may write to one call: messages and credit, then exactly one end. */
export class CallLine {
  readonly #write: (frame: FrameFields) => void;
  readonly #isFull: () => boolean;
  readonly #onEnd: (() => void)[] = [];
  #isOver = false;

  constructor(write: (frame: FrameFields) => void, isFull: () => boolean) {
    this.#write = write;
    this.#isFull = isFull;
  }

  /** So much waits to be sent already that whatever can wait should. */
  get isFull(): boolean {
    return this.#isFull();
  }

  /** Leads the first message. */
  head(headers: Record<string, string>): void {
    if (!this.#isOver) this.#write({ kind: Kind.HEADER, headers });
  }

  send(payload: Uint8Array): void {
    if (!this.#isOver) this.#write({ kind: Kind.MSG, payload });
  }

  /** Lets the client send this many bytes more. */
  grant(window: number): void {
    if (!this.#isOver) this.#write({ kind: Kind.WINDOW_UPDATE, window });
  }

  end(status?: MessageInitShape<typeof StatusSchema>): void {
    if (!this.#isOver) this.#write({ kind: Kind.END, status });
    this.forget();
  }

  /** A call that waited until the service stopped has nobody left to hear why it failed. */
  fail(error: unknown): void {
    if (!this.#isOver) this.end(statusOf(error));
  }

  /** The call is over without a word: the client gave it up, or the connection is gone. */
  forget(): void {
    this.#isOver = true;
    for (const callback of this.#onEnd.splice(0)) callback();
  }

  /** Calls back once the call is over, at once if it is already. */
  onEnd(callback: () => void): void {
    if (this.#isOver) callback();
    else this.#onEnd.push(callback);
  }
}

/** Errors of the database that pass: a full disk, another program that holds it. */
const passing = /^SQLITE_(BUSY|FULL|IOERR)/;

/** A refusal says what it is. Anything else is a fault of the service: it goes to the console. */
function statusOf(error: unknown): MessageInitShape<typeof StatusSchema> {
  if (error instanceof Refusal) return error.status;
  console.error(error);
  if (passing.test(String((error as { code?: unknown }).code))) {
    // Nothing of the call was done, so the client may repeat it.
    return { code: StatusCode.Unavailable, message: "the data can't be written right now" };
  }
  return { code: StatusCode.Internal, message: "internal error" };
}
