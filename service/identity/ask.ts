import { isRecord } from "@/lib/is-record";
import type { Engine } from "../core/engine";
import { roomFor } from "../core/limits";
import { IdentityError, type Language } from "./errors";
import type { Mail } from "./mailbox";
import type { Client } from "./sessions";

/** The members of a JSON body. One that is null counts as absent. */
export class Fields {
  readonly #values: Record<string, unknown>;

  constructor(values: unknown) {
    if (!isRecord(values)) throw new IdentityError("invalid_request");
    this.#values = values;
  }

  has(name: string): boolean {
    return this.#values[name] != null;
  }

  /** Empty when absent. */
  text(name: string): string {
    const text = this.#read(name, "", (value) => typeof value === "string");
    if (text.length > roomFor.text)
      throw new IdentityError("too_long", { details: { field: name } });
    return text;
  }

  number(name: string): number {
    return this.#read(name, 0, (value) => typeof value === "number");
  }

  flag(name: string): boolean {
    return this.#read(name, false, (value) => typeof value === "boolean");
  }

  record(name: string): Fields {
    return new Fields(this.#values[name] ?? {});
  }

  list(name: string): Fields[] {
    return this.#read<unknown[]>(name, [], Array.isArray).map((item) => new Fields(item));
  }

  #read<T>(name: string, absent: T, fits: (value: unknown) => boolean): T {
    const value = this.#values[name] ?? absent;
    if (!fits(value)) throw new IdentityError("invalid_request");
    return value as T;
  }
}

/** One request to the identity service. */
export type Ask = {
  /** The signed-in user and their session; empty for operations without an access token. */
  me: string;
  sessionId: string;
  /** Of the errors in the answer. */
  language: Language;
  body: Fields;
  query: URLSearchParams;
  /** What stands in the path for `{name}`. */
  param(name: string): string;
  client: Client;
  /** Names the browser among the devices of its users; empty before it is one. */
  deviceToken: string;
  /** Shows that the person passed the check that a sign-in may ask for. */
  securityProof: string;
  /** Names the security flow that the request belongs to. */
  securityToken: string;
  /** "http://host:port" as the caller reached the service. */
  origin: string;
  transact: Engine["transact"];
  look: Engine["look"];
  /** Sends a mail once the transaction around it is done; one that fails sends none. */
  send(mail: Mail): void;
};

/** Nothing for 204; an error that is returned keeps what the request changed. */
export type Answer = object | undefined;
export type Handler = (ask: Ask) => Answer | Promise<Answer>;
