/*
 * Signs users in over a stubbed `fetch` that leaves each question about a deletion open until the
 * test answers it, so that an answer can arrive after the user has changed.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { accountDeletion, daysUntil, watchAccountDeletion } from "./account-deletion";
import { iamClient } from "./identity";

const tokens = { access_token: "a", refresh_token: "r", token_type: "Bearer", expires_in: 900 };
const pending = { status: "pending", delete_at: "2030-01-01T00:00:00Z" };
let userId: string;
/** How to answer each question about a deletion, in their order. */
const asked: ((answer: object) => void)[] = [];

beforeEach(() => {
  vi.stubGlobal("fetch", async (url: string) => {
    if (url.endsWith("/users/me")) return Response.json({ user: { id: userId } });
    return Response.json(await new Promise<object>((resolve) => asked.push(resolve)));
  });
});

test("nobody sees what becomes of the account of whoever was signed in before", async () => {
  watchAccountDeletion();
  const signIn = async (id: string) => {
    userId = id;
    const before = asked.length;
    await iamClient.auth.acceptFlowSession(tokens);
    await vi.waitFor(() => expect(asked.length).toBeGreaterThan(before));
  };
  await signIn("anna");
  asked.at(-1)?.(pending);
  await vi.waitFor(() => expect(accountDeletion.get()).toEqual(pending));
  await signIn("boris");
  expect(accountDeletion.get()).toBeNull();
  // This question was asked for `boris`; its answer comes once `anna` is back and has to be
  // dropped.
  const answerLate = asked.at(-1);
  await signIn("anna");
  answerLate?.(pending);
  // A dropped answer leaves no sign to wait for, hence a short pause.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(accountDeletion.get()).toBeNull();
});

// Counted from 0: 30 hours are 1.25 days and round up to 2, while times gone by give 0.
test.each([
  ["1970-01-02T06:00:00Z", 2],
  ["1970-01-02T00:00:00Z", 1],
  ["1970-01-01T00:00:00Z", 0],
  ["1969-12-01T00:00:00Z", 0],
  [null, 0],
])("%s is %i days away", (time, days) => {
  expect(daysUntil(time, 0)).toBe(days);
});
