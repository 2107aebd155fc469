/*
 * Exercises the id conversions in both directions, the comparison of bytes with a text, and the
 * inputs that give null or throw.
 */
import { create } from "@bufbuild/protobuf";
import { UuidSchema } from "@proto/ulmera/v1/domain/uuid_pb";
import { expect, test } from "vitest";
import { isUuid, NIL_UUID, randomUuid, uuidFromString, uuidToString } from "./ids";

test("ids keep their bytes, and only a real id has a text", () => {
  const id = randomUuid();
  expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(uuidToString(uuidFromString(id.toUpperCase()))).toBe(id);
  expect(isUuid(uuidFromString(id), id)).toBe(true);
  // Only the last digit changes, so fifteen bytes match and the comparison has to reach byte 15.
  expect(
    isUuid(
      uuidFromString(id),
      id.replace(/.$/, (digit) => (digit === "0" ? "1" : "0")),
    ),
  ).toBe(false);
  expect(uuidToString(undefined)).toBeNull();
  // Filled with ones, so the null comes from the length of 15 and not from the all-zero rule.
  expect(uuidToString(create(UuidSchema, { value: new Uint8Array(15).fill(1) }))).toBeNull();
  expect(() => uuidFromString(id.slice(1))).toThrow(`bad uuid: ${id.slice(1)}`);
});

test("the all-zero id reads as none but can be sent", () => {
  expect(uuidFromString(NIL_UUID).value).toEqual(new Uint8Array(16));
  expect(uuidToString(uuidFromString(NIL_UUID))).toBeNull();
});
