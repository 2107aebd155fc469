/*
 * Checks how firstLink finds an address in plain text, drops the signs of the sentence but keeps
 * paired brackets, and gives null when nothing usable remains.
 */
import { create } from "@bufbuild/protobuf";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { firstLink } from "./links";

test.each([
  ["no address here.", null],
  ["end of it: http://a.example/x?y=1#z.", "http://a.example/x?y=1#z"],
  ["WWW.a.example!", "https://www.a.example/"],
  ["https://a.example/b_(c)", "https://a.example/b_(c)"],
  ["https://", null],
])("the first link of %j", (text, url) => {
  expect(firstLink(create(FormattedTextSchema, { text }))).toBe(url);
});
