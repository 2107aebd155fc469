/*
 * Checks over HTTP how refresh tokens are replaced and when sessions end, while sessions are
 * created, expired and revoked directly through `service.identity`. The tests share one service
 * and its clock, so each creates its own user. A service-wide switch has to be put back.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startTestService, type TestService } from "../testing";
import type { TokenSet } from "./sessions";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

async function refresh({ refresh_token }: TokenSet) {
  const response = await fetch(`${service.url}v1/auth/token/refresh`, {
    method: "POST",
    body: JSON.stringify({ refresh_token }),
  });
  const { session, error } = await response.json();
  return { status: response.status, code: error?.code, session: session as TokenSet };
}
const me = ({ access_token }: TokenSet) =>
  fetch(`${service.url}v1/users/me`, { headers: { authorization: `Bearer ${access_token}` } });

test("a lost answer signs nobody out, but a token that is used again ends its session", async () => {
  const { session: first } = await service.createUser({ name: "Anna" });
  const { session: second } = await refresh(first);
  await service.restart();
  // The session is at round 1 and `arrived` is still -1, so the round 0 token counts as unanswered
  // and yields round 1 again.
  const repeated = await refresh(first);
  expect(repeated.session.refresh_token).toBe(second.refresh_token);

  const { session: third } = await refresh(second);
  const [id, round] = second.refresh_token.split(".");
  // The secret is compared before the round, so a wrong one is refused without ending the session.
  const forged = { ...second, refresh_token: `${id}.${round}.guessed` };
  expect(await refresh(forged)).toMatchObject({ status: 400, code: "invalid_grant" });
  // More than a check: showing the round 2 token sets `arrived` to 2. Without it, `second` would
  // just get round 2 again below.
  expect((await me(third)).status).toBe(200);
  expect(await refresh(second)).toMatchObject({ status: 400, code: "token_revoked" });
  expect((await me(third)).status).toBe(401);
});

test("whoever signs in without end loses the sessions that were silent for longest", async () => {
  const user = await service.createUser({ name: "Restless" });
  // Makes the first session strictly the oldest; at equal times the ids would decide which of the
  // 201 ends.
  service.clock.advance(1000);
  const [next] = Array.from({ length: 200 }, () => service.identity.createSession(user));
  expect((await me(user.session)).status).toBe(401);
  expect((await me(next?.session ?? user.session)).status).toBe(200);
});

test("a strict service refuses a used token at once", async () => {
  const { session } = await service.createUser({ name: "Strict" });
  service.identity.strictRefresh(true);
  await refresh(session);
  expect((await refresh(session)).status).toBe(400);
  service.identity.strictRefresh(false);
});

test("an ended session is over for its tokens, an expired one gets new ones", async () => {
  const user = await service.createUser({ name: "Twice" });
  const other = service.identity.createSession(user);
  service.identity.expireTokens(user);
  expect((await me(user.session)).status).toBe(401);
  const { session } = await refresh(user.session);
  expect((await me(session)).status).toBe(200);

  service.identity.revokeSession(user.sessionId);
  expect((await me(session)).status).toBe(401);
  // The row is gone, so only the record of ended sessions tells this from `invalid_grant`.
  expect(await refresh(session)).toMatchObject({ status: 400, code: "token_revoked" });
  expect((await refresh(other.session)).status).toBe(200);
});
