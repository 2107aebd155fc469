/*
 * Holds changes between two versions of a value to their promises: they are small, they rebuild
 * the next version, and they leave the rest alone. The table of cases starts from one window of 50
 * messages, sends both the window and the change through a structured clone, and applies one to
 * the other. Two smaller tests cover byte views and values that change their form.
 */
import { create, fromBinary, toBinary } from "@bufbuild/protobuf";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { GetHistoryResponseSchema } from "@proto/ulmera/v1/rpc/timeline_pb";
import { expect, test } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { applyChange, type Change, changeOf, withOwnBytes } from "./row-changes";

/** Messages as they come from the service: their bytes are views of the whole answer. */
function loadMessages(count: number): Message[] {
  const sent = Array.from({ length: count }, (_, index) =>
    create(MessageSchema, { msgId: BigInt(index + 1), timelineId: uuidFromString(randomUuid()) }),
  );
  const answer = toBinary(
    GetHistoryResponseSchema,
    create(GetHistoryResponseSchema, { messages: sent }),
  );
  return fromBinary(GetHistoryResponseSchema, answer).messages;
}

const copyOf = <Value>(value: Value): Value => structuredClone(withOwnBytes(value));
/**
 * JSON knows no bigint, so message ids count as numbers here.
 */
const sizeOf = (value: unknown) =>
  JSON.stringify(value, (_, part) => (typeof part === "bigint" ? Number(part) : part)).length;

const messages = loadMessages(50);
const [added] = loadMessages(1) as [Message];
/**
 * The spread shares all other parts with the original, so the change goes down to key "7" of the
 * list and carries just `isPinned`.
 */
const edited = { ...(messages[7] as Message), isPinned: true };
const window = { slices: [{ messages }], reactions: new Map<string, Message>(), atTail: true };
const withMessages = (next: Message[]) => ({ ...window, slices: [{ messages: next }] });

test.each([
  { what: "a new message", next: withMessages([...messages, added]) },
  { what: "an older message", next: withMessages([added, ...messages]) },
  { what: "an edited message", next: withMessages(messages.with(7, edited)) },
  { what: "a message less", next: withMessages(messages.toSpliced(7, 1)) },
  { what: "a new map member", next: { ...window, reactions: new Map([["7:anna", added]]) } },
  { what: "a flag", next: { ...window, atTail: false } },
])("$what travels alone, and the rest stays as it is", ({ next }) => {
  const copy = copyOf(window);
  const change = copyOf(changeOf(window, next) as Change);
  // A change that took the whole list along would be about 50 messages long, far above this bound
  // of two.
  expect(sizeOf(change)).toBeLessThan(sizeOf(added) * 2);
  const result = applyChange(copy, change) as typeof window;
  expect(result).toEqual(next);
  // `toContain` compares by identity: the message at 20 must be the copy's own object, even where
  // it moves to 21 behind an older one.
  expect(result.slices[0]?.messages).toContain(copy.slices[0]?.messages[20]);
  expect(changeOf(result, next)).toBeNull();
});

test("a copied id doesn't take the answer along that it came with", () => {
  const id = withOwnBytes(messages[3]?.timelineId?.value);
  // Without `slice` the buffer would be as long as the whole answer, though the view shows 16
  // bytes.
  expect([id?.length, id?.buffer.byteLength]).toEqual([16, 16]);
});

test("what has another form is replaced as a whole", () => {
  const before = { list: [1], map: new Map([["a", 1]]), gone: 1, bytes: new Uint8Array([1]) };
  const after = { list: null, map: { a: 1 }, bytes: new Uint8Array([2]), come: undefined };
  // Strict equality tells a missing key from an undefined one: `gone` has to be deleted, and
  // `come` has to exist.
  expect(applyChange(before, changeOf(before, after) as Change)).toStrictEqual(after);
});
