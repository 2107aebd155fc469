import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { servePage } from "./page";
import { createHttpServer } from "./server";

const policy = "default-src 'none'";
const folder = mkdtempSync(join(tmpdir(), "ulmera-"));
mkdirSync(join(folder, "assets"));
for (const [name, content] of Object.entries({
  "index.html": "the page",
  "sw.js": "",
  "assets/code.js": "code ".repeat(1000),
  "assets/ring.mp3": "cling-a-l",
  "page-policies.json": JSON.stringify({ "index.html": policy }),
})) {
  writeFileSync(join(folder, name), content);
}
const server = createHttpServer(
  { "/data/": (_, response) => response.end("uploaded") },
  servePage(folder),
);
let address: string;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
});
afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

test("an address that no disk could hold does the service no harm", async () => {
  for (const path of ["a".repeat(5000), "assets/%00", "%"]) {
    expect((await fetch(address + path)).status).toBeLessThan(500);
  }
});

test("the page comes with its policy, wherever in the app it's opened", async () => {
  for (const path of ["", "join/secret"]) {
    const { headers } = await fetch(address + path);
    expect(headers.get("content-security-policy")).toBe(policy);
    expect(headers.get("referrer-policy")).toBe("no-referrer");
  }
  const code = await fetch(`${address}assets/code.js`);
  expect(code.headers.get("x-content-type-options")).toBe("nosniff");
});

test("code is compressed for whoever can read it so", async () => {
  for (const [accepted, isCompressed] of [
    ["gzip, br", true],
    ["identity", false],
  ] as const) {
    const headers = { "accept-encoding": accepted };
    const answer = await fetch(`${address}assets/code.js`, { headers });
    expect(Number(answer.headers.get("content-length")) < 100).toBe(isCompressed);
    expect(await answer.text()).toBe("code ".repeat(1000));
  }
});

test("a sound comes in the pieces that its player asks for", async () => {
  const headers = { range: "bytes=2-4" };
  const answer = await fetch(`${address}assets/ring.mp3`, { headers });
  expect([answer.status, answer.headers.get("content-range")]).toEqual([206, "bytes 2-4/9"]);
  expect(await answer.text()).toBe("ing");
});

test.each([
  ["sw.js", { "service-worker": "script" }, 200],
  ["assets/code.js", { "service-worker": "script" }, 403],
  ["assets/code.js", { "sec-fetch-dest": "worker" }, 200],
  ["data/file", { "sec-fetch-dest": "script" }, 403],
  ["data/file", { "sec-fetch-dest": "image" }, 200],
])("%s asked for with %j is answered by %i", async (path, headers, status) => {
  expect((await fetch(address + path, { headers })).status).toBe(status);
});
