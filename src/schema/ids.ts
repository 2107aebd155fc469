import { create } from "@bufbuild/protobuf";
import { type Uuid, UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";

/**
 * Ids travel as 16 bytes and live in the client as text. The two conversions are not alike: the
 * all-zero id reads as "none", yet requests send it to create or to clear.
 */
export const NIL_UUID = "00000000-0000-0000-0000-000000000000";

const digitCodes = Array.from("0123456789abcdef", (digit) => digit.charCodeAt(0));
const dash = 45;

/** Written out since every row of every list asks: joining texts takes three times as long. */
function bytesToText(bytes: Uint8Array): string {
  const high = (index: number) => digitCodes[(bytes[index] as number) >> 4] as number;
  const low = (index: number) => digitCodes[(bytes[index] as number) & 15] as number;
  // biome-ignore format: as an id is grouped
  return String.fromCharCode(
    high(0), low(0), high(1), low(1), high(2), low(2), high(3), low(3), dash,
    high(4), low(4), high(5), low(5), dash,
    high(6), low(6), high(7), low(7), dash,
    high(8), low(8), high(9), low(9), dash,
    high(10), low(10), high(11), low(11), high(12), low(12),
    high(13), low(13), high(14), low(14), high(15), low(15),
  );
}

/** The id as text; null when it is absent, malformed or all zero. */
export function uuidToString(uuid: Uuid | undefined | null): string | null {
  if (uuid?.value.length !== 16) return null;
  const text = bytesToText(uuid.value);
  return text === NIL_UUID ? null : text;
}

/** The value of a hex digit by its character code, of either case. */
const digitValue = (code: number) => (code & 15) + (code >> 6) * 9;

/** The id that was asked about last: mostly it is the user's own. */
let asked: { text: string; bytes: Uint8Array } = { text: "", bytes: new Uint8Array() };

/** Whether the id is the one that is written so, without making its text: lists ask this a lot. */
export function isUuid(uuid: Uuid | undefined | null, text: string | null): boolean {
  if (uuid?.value.length !== 16 || text?.length !== 36) return false;
  if (text !== asked.text) asked = { text, bytes: uuidFromString(text).value };
  const { bytes } = asked;
  for (let index = 0; index < 16; index++) {
    if (uuid.value[index] !== bytes[index]) return false;
  }
  return true;
}

/** Whether a text is an id: links may hold anything. */
export const isUuidText = (text: string): boolean =>
  /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/.test(text);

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
