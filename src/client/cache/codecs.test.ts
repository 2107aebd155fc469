/*
 * Checks that values survive the way to bytes and back, and that damaged lists are refused.
 */
import { create } from "@bufbuild/protobuf";
import { BotCommandSchema } from "@proto/ulmera/v1/domain/bot_pb";
import { expect, test } from "vitest";
import { jsonCodec, protoArrayCodec } from "./codecs";

test("JSON keeps big integers and bytes at any depth", () => {
  const codec = jsonCodec<unknown>();
  // The number is too big for a plain JSON number to hold reliably, and both special values lie
  // below the top level.
  const value = { ids: [{ last: 2n ** 64n }], file: { hash: new Uint8Array([0, 255]) } };
  expect(codec.decode(codec.encode(value))).toEqual(value);
});

test("a list that was cut off is an error, not a shorter list", () => {
  const codec = protoArrayCodec(BotCommandSchema);
  const commands = ["start", "help"].map((name) => create(BotCommandSchema, { name }));
  const bytes = codec.encode(commands);
  expect(codec.decode(bytes)).toEqual(commands);
  expect(codec.decode(codec.encode([]))).toEqual([]);
  // Three bytes can't hold the 4-byte length.
  expect(() => codec.decode(new Uint8Array(3))).toThrow("proto array: truncated length");
  // Without its last byte the second record is shorter than its length says.
  expect(() => codec.decode(bytes.subarray(0, -1))).toThrow("proto array: truncated body");
});
