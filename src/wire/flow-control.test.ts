/*
 * Checks with exact byte counts when messages leave and when credit is returned.
 */
import { expect, test } from "vitest";
import { CreditedSender, CreditReturner } from "./flow-control";

// 1 - 100,000 leaves -99,999. Granting 99,999 reaches 0, which still blocks; one more byte
// releases the 10, leaving -9.
test("a message larger than the credit goes out whole, the next one waits for credit", () => {
  const sent: number[] = [];
  const sender = new CreditedSender((message) => sent.push(message.length), 1);
  for (const size of [100_000, 10, 20]) sender.send(new Uint8Array(size));
  expect([sent, sender.credit, sender.queuedBytes]).toEqual([[100_000], -99_999, 30]);
  sender.grant(99_999);
  expect(sent).toEqual([100_000]);
  sender.grant(1);
  expect([sent, sender.credit]).toEqual([[100_000, 10], -9]);
});

// Half of 262,144 is 131,072, so 131,071 falls one short.
test("credit goes back in one lump once half a window was read", () => {
  const granted: number[] = [];
  const returner = new CreditReturner((bytes) => granted.push(bytes));
  returner.read(131_071);
  expect(granted).toEqual([]);
  returner.read(5);
  expect(granted).toEqual([131_076]);
});
