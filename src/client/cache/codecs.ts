/*
 * Turns rows and values into bytes for the cache and back: single protobuf records, lists of them,
 * and JSON for everything else. The JSON codec rests on the base64 helpers, which use the
 * browser's own functions where they exist and otherwise go through binary strings. Broken lists
 * throw instead of giving fewer records.
 */
import { type DescMessage, fromBinary, type MessageShape, toBinary } from "@bufbuild/protobuf";

/** How a row or value becomes bytes for the offline cache. */
export type Codec<T> = { encode(value: T): Uint8Array; decode(bytes: Uint8Array): T };

export const protoCodec = <Schema extends DescMessage>(
  schema: Schema,
): Codec<MessageShape<Schema>> => ({
  encode: (record) => toBinary(schema, record),
  decode: (bytes) => fromBinary(schema, bytes),
});

/** Lists of records: each one behind its length in 4 bytes. */
export const protoArrayCodec = <Schema extends DescMessage>(
  schema: Schema,
): Codec<readonly MessageShape<Schema>[]> => ({
  encode(records) {
    // All bodies are encoded first, because the size of the whole array must be known. Bodies of 3
    // and 5 bytes need 16 bytes, with their lengths at offsets 0 and 7.
    const bodies = records.map((record) => toBinary(schema, record));
    const bytes = new Uint8Array(bodies.reduce((sum, body) => sum + 4 + body.length, 0));
    const view = new DataView(bytes.buffer);
    let offset = 0;
    for (const body of bodies) {
      view.setUint32(offset, body.length);
      bytes.set(body, offset + 4);
      offset += 4 + body.length;
    }
    return bytes;
  },
  decode(bytes) {
    // The bytes may be a window into a larger buffer, so the view has to begin at their own
    // offset.
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const records: MessageShape<Schema>[] = [];
    for (let offset = 0; offset < bytes.length; ) {
      if (offset + 4 > bytes.length) throw new Error("proto array: truncated length");
      // The end is checked before the slice is taken, as `subarray` would silently shorten it.
      const end = offset + 4 + view.getUint32(offset);
      if (end > bytes.length) throw new Error("proto array: truncated body");
      records.push(fromBinary(schema, bytes.subarray(offset + 4, end)));
      offset = end;
    }
    return records;
  },
});

/** What newer browsers do themselves, and many times faster. */
const nativeFrom = (Uint8Array as { fromBase64?(text: string): Uint8Array }).fromBase64;
const nativeTo = (Uint8Array.prototype as { toBase64?(): string }).toBase64;

/**
 * Each byte becomes an argument of one call, and engines limit how many a call may have.
 */
const chunk = 0x8000;

export function bytesToBase64(bytes: Uint8Array): string {
  if (nativeTo) return nativeTo.call(bytes);
  let binary = "";
  for (let start = 0; start < bytes.length; start += chunk) {
    binary += String.fromCharCode(...bytes.subarray(start, start + chunk));
  }
  return btoa(binary);
}

export function base64ToBytes(text: string): Uint8Array {
  if (nativeFrom) return nativeFrom.call(Uint8Array, text);
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** How bytes stand in JSON. */
export type JsonBytes = { $b64: string };
export const bytesToJson = (bytes: Uint8Array): JsonBytes => ({ $b64: bytesToBase64(bytes) });
export const bytesFromJson = ({ $b64 }: JsonBytes): Uint8Array => base64ToBytes($b64);

/** JSON that also keeps big integers and bytes, at any depth. */
export const jsonCodec = <T>(): Codec<T> => ({
  encode: (value) =>
    new TextEncoder().encode(
      JSON.stringify(value, (_, member: unknown) => {
        // `JSON.stringify` throws on a big integer, so it is replaced by a marked object: `5n`
        // becomes `{"$bi":"5"}`.
        if (typeof member === "bigint") return { $bi: member.toString() };
        return member instanceof Uint8Array ? bytesToJson(member) : member;
      }),
    ),
  decode: (bytes) =>
    JSON.parse(new TextDecoder().decode(bytes), (_, member: unknown) => {
      // Inner members are revived first, so the marked string is still plain text when its object
      // comes by. An object with a string under `$bi` or `$b64` is read as a marker, which
      // reserves both names.
      const marked = member as { $bi?: unknown; $b64?: unknown } | null;
      if (typeof marked?.$bi === "string") return BigInt(marked.$bi);
      return typeof marked?.$b64 === "string" ? bytesFromJson(marked as JsonBytes) : member;
    }) as T,
});
