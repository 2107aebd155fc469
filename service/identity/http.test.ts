/*
 * Runs the whole service and talks to it over HTTP, checking refusals, planned failures, the
 * mailbox page, callers' addresses and host names. One service is shared by all tests, so
 * accounts, mails and settings left by one are there for the next. The tests therefore use
 * addresses of their own, and the one that changes the settings comes last.
 */
import { request } from "node:http";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startTestService, type TestService } from "../testing";
import { sessionsOf } from "./sessions";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/**
 * Paths are given without a leading slash and without "v1/".
 */
const ask = (path: string, init?: RequestInit) => fetch(`${service.url}v1/${path}`, init);

// In order: no such route, no token, broken JSON, a number where text belongs, no flow begun, and
// a route that has no handler.
test.each([
  ["GET", "nothing", "", 404, "not_found"],
  ["GET", "users/me", "", 401, "invalid_token"],
  ["POST", "auth/flow", "{", 400, "invalid_request"],
  ["POST", "auth/flow", '{"kind":5}', 400, "invalid_request"],
  ["GET", "auth/flow", "", 404, "flow_not_found"],
  ["POST", "auth/otp", "{}", 501, "not_implemented"],
])("%s /v1/%s with %j is refused", async (method, path, body, status, code) => {
  // An empty body becomes undefined because fetch refuses any body with GET.
  const response = await ask(path, { method, body: body || undefined });
  expect(response.status).toBe(status);
  // These requests name no language that the service speaks, so the sentence comes in Russian.
  const message = expect.stringMatching(/^[А-Я].+\.$/);
  expect(await response.json()).toEqual({ error: { code, message } });
});

test("a test lets the next requests of a path fail", async () => {
  const path = "/v1/config";
  // Without `times` a plan holds for one request: the last request of this test gets through
  // again.
  service.identity.identityNext({ path, status: 503, code: "down", retryAfterSeconds: 7 });
  const down = await ask("config");
  expect([down.status, down.headers.get("retry-after")]).toEqual([503, "7"]);
  service.identity.identityNext({ path });
  // No status was given, so the connection ends without an answer and fetch rejects.
  await expect(ask("config")).rejects.toThrow();
  expect((await ask("config")).status).toBe(200);
});

test("the mailbox shows mail to people and programs of this machine only", async () => {
  // Markup in the address shows whether the page escapes it: the raw form must not turn up in the
  // HTML.
  const email = "<b>@ulmera.test";
  // Starting a sign-up is what puts a mail with a code into the mailbox.
  await ask("auth/flow", { method: "POST", body: JSON.stringify({ kind: "signup", email }) });
  const path = `dev/mailbox?to=${encodeURIComponent(email)}`;
  const { messages } = await (await ask(path, { headers: { accept: "application/json" } })).json();
  expect(messages).toMatchObject([{ to: email, code: expect.stringMatching(/^\d{6}$/) }]);

  const page = await ask(path);
  // Without this header a browser keeps pages of other origins from reading the answer.
  expect(page.headers.has("access-control-allow-origin")).toBe(false);
  const html = await page.text();
  expect(html).toContain(messages[0].code);
  expect(html).not.toContain(email);
  // The connection still comes from this machine, but the forwarded address is another one and
  // decides.
  const proxied = await ask(path, { headers: { "x-forwarded-for": "10.0.0.7" } });
  expect(proxied.status).toBe(403);
});

test("behind a proxy of this machine people are known by their own addresses", async () => {
  const { id, email, password } = await service.createUser({ name: "Proxied" });
  const body = JSON.stringify({ kind: "signin", method: "password", email, password });
  // Only the last entry, the one the nearest proxy appends, is taken; what stands before it could
  // be written by the caller.
  const headers = { "x-forwarded-for": "made up, 10.0.0.7" };
  await ask("auth/flow", { method: "POST", headers, body });
  const sessions = service.engine.look((tx) => sessionsOf(tx, id));
  expect(sessions.map(({ ip }) => ip)).toContain("10.0.0.7");
});

test("a name that isn't the service's own gets neither mails nor links in them", async () => {
  const askAs = (host: string, path: string, body = "") =>
    new Promise<string>((resolve, reject) => {
      // Having a body decides the method.
      const method = body ? "POST" : "GET";
      const headers = { host, accept: "application/json" };
      request(`${service.url}v1/${path}`, { method, headers }, (response) =>
        resolve(text(response)),
      )
        .on("error", reject)
        .end(body);
    });
  const { email } = await service.createUser({ name: "Target" });
  const linkFor = async (host: string) => {
    const flow = { kind: "recovery", email, redirect_to: `http://${host}/` };
    await askAs(host, "auth/flow", JSON.stringify(flow));
    // The first mail has to be the newest, since the second call expects the link of its own
    // request.
    return service.identity.mailbox(email)[0]?.link;
  };
  // The foreign host in `redirect_to` is dropped, and the link leads to the service's own address.
  expect(await linkFor("trap.example")).toMatch(service.url);
  expect(await askAs("trap.example", "dev/mailbox")).toBe("");
  // Takes effect on the running service, so the same steps now succeed for the added name.
  service.identity.configure({ names: ["chat.example"] });
  expect(await linkFor("chat.example")).toMatch("http://chat.example/");
  expect(await askAs("chat.example", "dev/mailbox")).toContain(email);
});
