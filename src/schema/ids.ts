import { create } from "@bufbuild/protobuf";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";

/**
 * Ids travel as 16 bytes and live in the client as text. The two conversions are not alike: the
 * all-zero id reads as "none", yet requests send it to create or to clear.
 */
export const NIL_UUID = "00000000-0000-0000-0000-000000000000";

const hexOfByte = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, "0"));

function bytesToText(bytes: Uint8Array): string {
  let text = "";
  for (let index = 0; index < 16; index++) {
    if (index === 4 || index === 6 || index === 8 || index === 10) text += "-";
    text += hexOfByte[bytes[index] as number];
  }
  return text;
}

/** The id as text; null when it is absent, malformed or all zero. */
export function uuidToString(uuid: Uuid | undefined | null): string | null {
  if (uuid?.value.length !== 16) return null;
  const text = bytesToText(uuid.value);
  return text === NIL_UUID ? null : text;
}

/** The value of a hex digit by its character code, of either case. */
const digitValue = (code: number) => (code & 15) + (code >> 6) * 9;

export function uuidFromString(text: string): Uuid {
  const digits = text.replaceAll("-", "");
  if (digits.length !== 32) throw new Error(`bad uuid: ${text}`);
  const value = new Uint8Array(16);
  for (let index = 0; index < 16; index++) {
    const [high, low] = [digits.charCodeAt(index * 2), digits.charCodeAt(index * 2 + 1)];
    value[index] = digitValue(high) * 16 + digitValue(low);
  }
  return create(UuidSchema, { value });
}

/** A new random id, for what the client itself names. */
export function randomUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = ((bytes[6] as number) & 0x0f) | 0x40;
  bytes[8] = ((bytes[8] as number) & 0x3f) | 0x80;
  return bytesToText(bytes);
}
