/*
 * Checks the conversion of stream references to protobuf keys and back.
 */
import { expect, test } from "vitest";
import {
  chatStream,
  fromStreamKey,
  NIL_UUID,
  randomUuid,
  timelineStream,
  toStreamKey,
  USER_STREAM,
} from "./ids";

test("stream keys survive the way over the wire", () => {
  for (const stream of [USER_STREAM, chatStream(randomUuid()), timelineStream(randomUuid())]) {
    expect(fromStreamKey(toStreamKey(stream))).toEqual(stream);
  }
});

// The key's case is still `chat`, so null comes from the id check.
test("the stream of a chat without an id is none", () => {
  expect(fromStreamKey(toStreamKey(chatStream(NIL_UUID)))).toBeNull();
});
