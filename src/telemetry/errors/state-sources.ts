/*
 * Keeps named sources of state and reads them on request into snapshots that carry a time and a
 * registration id. `register` fills the map. `find` with `read` serves one source, `readAll`
 * serves them all in the order they were registered. While a source is read its registration id
 * stands in a shared set, which is how a read that starts itself again is noticed. A reader that
 * throws gives a snapshot with an error, so the others are still read.
 */
import { id, mono, nano } from "./measures";
import type {
  CapturedValue,
  DiagnosticRecord,
  DiagnosticStage,
  StateSourceSnapshot,
} from "./records";
import type { StateSource, ValueArea } from "./types";

export type Registration = { readonly registrationId: string; readonly source: StateSource };

/** How the error client tells what a source has said. */
export type Telling = {
  label(name: string): string;
  captured(
    value: unknown,
    serialize: StateSource["serialize"],
    area: ValueArea,
    name: string,
  ): CapturedValue;
  diagnostic(code: string, stage: DiagnosticStage): DiagnosticRecord;
};

/** Whoever can say how things stand, by name. They are asked when an error is told, never before. */
export class StateSources {
  readonly #telling: Telling;
  readonly #sources = new Map<string, Registration>();
  /** Those that are being read. */
  readonly #reading = new Set<string>();

  constructor(telling: Telling) {
    this.#telling = telling;
  }

  get isReading(): boolean {
    return this.#reading.size > 0;
  }

  /** Gives the function that forgets the source. */
  register<State>(name: string, source: StateSource<State>): () => void {
    // The empty object lets a missing source end in the same `TypeError` as one without a `read`
    // function.
    const { read, serialize } = source ?? {};
    const isValid =
      typeof read === "function" && (serialize === undefined || typeof serialize === "function");
    if (!name || this.#sources.has(name) || !isValid) {
      throw new TypeError("invalid_or_duplicate_registration");
    }
    const registration = { registrationId: id(), source: source as StateSource };
    this.#sources.set(name, registration);
    return () => {
      // Compared by identity: once the name is registered anew, a late call of the old function
      // must not remove the newer source.
      if (this.#sources.get(name) === registration) this.#sources.delete(name);
    };
  }

  /** The source of that name, unless it is being read. */
  find(name: string): Registration | undefined {
    const registration = this.#sources.get(name);
    return registration && !this.#reading.has(registration.registrationId)
      ? registration
      : undefined;
  }

  read(name: string, { registrationId, source }: Registration): StateSourceSnapshot {
    const { label, captured, diagnostic } = this.#telling;
    // The times are taken before the source is asked, so a slow reader doesn't move them, and a
    // failed read has them too.
    const reading = {
      name: label(name),
      registrationId,
      capturedAtUnixNano: nano(),
      monotonicMs: mono(),
    };
    const failed = (code: string) =>
      ({ ...reading, status: "error", error: diagnostic(code, "read") }) as const;
    // This has to return before the `try`: otherwise the `finally` of the inner call would take
    // away the mark that the outer read still needs.
    if (this.#reading.has(registrationId)) return failed("reentrant_read");
    this.#reading.add(registrationId);
    try {
      let state: unknown;
      try {
        state = source.read();
      } catch {
        return failed("reader_failed");
      }
      // The mark is still set while `captured` works on the value, so a serializer that asks for
      // the same source is turned away too.
      return { ...reading, ...captured(state, source.serialize, "source", name) };
    } finally {
      this.#reading.delete(registrationId);
    }
  }

  readAll(isWanted = true): StateSourceSnapshot[] {
    if (!isWanted) return [];
    // Copied into an array first, so a source that registers or forgets others while it is read
    // doesn't change this round.
    return [...this.#sources].map(([name, registration]) => this.read(name, registration));
  }

  clear(): void {
    this.#sources.clear();
  }
}
