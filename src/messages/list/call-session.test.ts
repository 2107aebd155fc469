/*
 * Checks that the size of a call's chat is the distance between two message ids, and where the
 * upper id comes from when the call has no end of its own.
 */
import { create } from "@bufbuild/protobuf";
import {
  MessageAction_CallEndedSchema,
  MessageAction_CallStartedSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { callSessionMessages, callSessionRange } from "./call-session";
import { testRow } from "./testing";

const started = (callFromMsgId: bigint) =>
  testRow(1, {
    action: {
      case: "callStarted",
      value: create(MessageAction_CallStartedSchema, { callFromMsgId }),
    },
  }).message;
const ended = (callFromMsgId: bigint, callToMsgId: bigint) =>
  testRow(2, {
    action: {
      case: "callEnded",
      value: create(MessageAction_CallEndedSchema, { callFromMsgId, callToMsgId }),
    },
  }).message;

test("the messages of a call end with it, or with the newest one while it runs", () => {
  const loaded = [started(4n), ended(4n, 7n), started(7n)];
  // The first start has no end itself and borrows 7 from the loaded end that shares its 4: 7 - 4 =
  // 3. No end begins at 7, so the last start falls back to the tail: 9 - 7 = 2.
  const counted = loaded.map((message) => {
    const range = callSessionRange(message);
    return range && callSessionMessages(range, loaded, 9n).count;
  });
  expect(counted).toEqual([3, 3, 2]);
  // The first call of a chat, in which nobody wrote.
  expect(callSessionMessages({ from: 0n, to: 0n }, [], 9n).count).toBe(0);
  expect(callSessionRange(testRow(1).message)).toBeNull();
});
