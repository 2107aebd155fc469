import { randomBytes } from "node:crypto";
import { create } from "@bufbuild/protobuf";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { uuidFromString, uuidToString } from "@/wire/ids";

/**
 * Makes ids that rise with time, also within one millisecond: clients read a chat's age from its id
 * and compare the ids of notifications as text.
 */
export class IdSource {
  #lastMs = 0;
  #counter = 0;

  next(nowMs: number): string {
    if (nowMs > this.#lastMs) {
      this.#lastMs = nowMs;
      this.#counter = 0;
    } else if (++this.#counter > 0xfff) {
      // The clock stood still or went back: time goes on in the ids.
      this.#lastMs++;
      this.#counter = 0;
    }
    const value = new Uint8Array(16);
    value.set(randomBytes(8), 8);
    let rest = this.#lastMs;
    for (let index = 5; index >= 0; index--) {
      value[index] = rest % 256;
      rest = Math.floor(rest / 256);
    }
    value[6] = 0x70 | (this.#counter >> 8);
    value[7] = this.#counter & 0xff;
    value[8] = 0x80 | ((value[8] as number) & 0x3f);
    return uuidToString(create(UuidSchema, { value })) as string;
  }
}

/** What all ids from a moment on lie behind, as text. */
export function beginningOfIds(fromMs: number): string {
  const digits = fromMs.toString(16).padStart(12, "0");
  return `${digits.slice(0, 8)}-${digits.slice(8)}`;
}

/** The text of an id that must be there; empty for none. */
export const idText = (id: Uuid | undefined): string => uuidToString(id) ?? "";

/** An id for a record; undefined for an empty text. */
export const idOf = (text: string): Uuid | undefined => (text ? uuidFromString(text) : undefined);

export const idsOf = (texts: readonly string[]): Uuid[] =>
  texts.flatMap((text) => idOf(text) ?? []);
