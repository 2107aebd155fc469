/*
 * Sends exports over HTTP to a running test service and looks at what its collector answers and
 * keeps. The tests share that one service and run in order: the first expects nothing but its own
 * records, and the last one pushes those out again by sheer size.
 */
import { gzipSync } from "node:zlib";
import { BinaryWriter, WireType } from "@bufbuild/protobuf/wire";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startTestService, type TestService } from "../testing";

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

/** Exports as a page's own exporters write them. */
const bodies = {
  logs: "CsoBCiAKHAoMc2VydmljZS5uYW1lEgwKCnVsbWVyYS13ZWIQABKlAQoJCgRwYWdlEgExEpcBCQAAKjb+nJcXEBEaBUVSUk9SKicyJQoSCgR0ZXh0EgoKCGl0IGJyb2tlCg8KAmF0EgkhAAAAAAAADEAyCwoFdHJpZXMSAhgCMg8KCXVzZXIuYXdheRICEAEyFAoEdGFncxIMKgoKAwoBYQoDCgFiMhQKBWRlbHRhEgsY/P//////////ATgAWUAB32ucrvYYYgVlcnJvcg==",
  traces:
    "Cq0BCiAKHAoMc2VydmljZS5uYW1lEgwKCnVsbWVyYS13ZWIQABKIAQoGCgRwYWdlEn4KEA4rvjDm5VLVZhrpHTgMTXESCJQz6tCCfls6KgljaGF0Lm9wZW4wATkAACo2/pyXF0GAshBF/pyXF0oLCgRjaGF0EgMKAXhQAFoeCQDhHzz+nJcXEgVzaG93bhoKCgRyb3dzEgIYAyAAYABwAHoIEgRsYXRlGAKFAQEBAAA=",
  metrics:
    "CmsKIAocCgxzZXJ2aWNlLm5hbWUSDAoKdWxtZXJhLXdlYhAAEkcKBgoEcGFnZRI9CgR0YXBzGgExOjIKLBGAFWrypK72GBmAFWrypK72GCEAAAAAAAAQQDoPCgV3aGVyZRIGCgRsaXN0EAIYAQ==",
} as const;

/**
 * `service.url` ends with a slash, so the path follows it directly. A refusal resolves with its
 * status; the promise rejects when the connection breaks.
 */
const send = (path: string, body: Uint8Array<ArrayBuffer>, headers = {}) =>
  fetch(`${service.url}telemetry/v1/${path}`, { method: "POST", body, headers });

test("what pages record about themselves can be read, plain and packed", async () => {
  for (const [path, body] of Object.entries(bodies)) {
    const bytes = Buffer.from(body, "base64");
    // One of the three exports goes packed, so both ways through the collector are covered in one
    // round.
    const isPacked = path === "traces";
    const sent = new Uint8Array(isPacked ? gzipSync(bytes) : bytes);
    const headers = isPacked ? { "content-encoding": "gzip" } : {};
    expect((await send(path, sent, headers)).status).toBe(200);
  }
  const source = { resource: { "service.name": "ulmera-web" }, scope: "page" };
  // `toMatchObject` lets records have further fields, but the array has to match in length and
  // order: the order in which `bodies` was sent.
  expect(service.telemetry()).toMatchObject([
    {
      ...source,
      kind: "log",
      name: "error",
      severity: 17,
      at: 1_700_000_000_000,
      body: { text: "it broke", at: 3.5 },
      attributes: { tries: 2, "user.away": true, tags: ["a", "b"], delta: -4 },
    },
    {
      ...source,
      kind: "span",
      name: "chat.open",
      startedAt: 1_700_000_000_000,
      endedAt: 1_700_000_000_250,
      error: "late",
      events: [{ name: "shown", attributes: { rows: 3 } }],
    },
    {
      ...source,
      kind: "metric",
      name: "taps",
      points: [{ value: 4, attributes: { where: "list" } }],
    },
  ]);
});

test("a test has the collector refuse, and nonsense is refused anyway", async () => {
  // Planned answers are used up one per export, in this order: the first request gets 429 and the
  // second loses its connection, which makes `fetch` reject. The two after them meet an empty
  // queue and are judged by their content.
  service.telemetryNext(429);
  service.telemetryNext(0);
  expect((await send("logs", new Uint8Array())).status).toBe(429);
  await expect(send("logs", new Uint8Array())).rejects.toThrow();
  // Both bytes say that the number goes on, so the first tag has no end and can't be read. The
  // next request has a body without fault and fails by its path.
  expect((await send("logs", new Uint8Array([255, 255]))).status).toBe(400);
  expect((await send("thoughts", new Uint8Array())).status).toBe(400);
});

/** An export of one log record that says nothing but a long text. */
function longLog(letter: string, length: number): Uint8Array<ArrayBuffer> {
  // Sources, scopes, records, the body of a record and its text.
  const nested = [1, 2, 2, 5, 1].reduceRight(
    (value, field) => new BinaryWriter().tag(field, WireType.LengthDelimited).bytes(value).finish(),
    new TextEncoder().encode(letter.repeat(length)),
  );
  return new Uint8Array(nested);
}

test("the newest records stay, up to some megabytes", async () => {
  const MIB = 1024 * 1024;
  // Each export counts with its size and 1024 bytes more against a limit of 8 MiB. Three of 3 MiB
  // exceed 9 MiB, so "a" goes, along with everything older, while "b" and "c" take a little over 6
  // MiB.
  for (const letter of "abc")
    expect((await send("logs", longLog(letter, 3 * MIB))).status).toBe(200);
  // Below the 16 MiB that a request may have, hence 200, but above what can be kept. It's dropped
  // without pushing out the others.
  expect((await send("logs", longLog("d", 15 * MIB))).status).toBe(200);
  const told = service.telemetry().map(({ body }) => String(body)[0]);
  expect(told).toEqual(["b", "c"]);
});
