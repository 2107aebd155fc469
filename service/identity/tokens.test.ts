/*
 * Checks AccessTokens against an Engine on a temporary folder, new for each test and removed
 * afterwards. Closing the engine and opening another on the same folder plays a restart, so a
 * token made before it can be read only if the key comes out the same. The shared variable must
 * hold the open engine, since afterEach closes it.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Clock } from "../core/clock";
import { Engine } from "../core/engine";
import { AccessTokens, tokenLayout } from "./tokens";

const caller = { userId: "anna", sessionId: "laptop", kind: "user" } as const;
let folder: string;
let engine: Engine;

const open = () => new Engine(folder, new Clock(), [tokenLayout]);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ulmera-"));
  engine = open();
});
afterEach(() => {
  engine.close();
  rmSync(folder, { recursive: true });
});

test("a token outlives a restart, but not its time", () => {
  const expiresAtMs = Date.now() + 60_000;
  const token = new AccessTokens(engine).makeToken({ ...caller, expiresAtMs });
  engine.close();
  engine = open();
  const tokens = new AccessTokens(engine);
  expect(tokens.readToken(token)).toEqual(caller);
  // The token ends as soon as the clock reaches its time, so exactly these 60 seconds are enough.
  engine.clock.advance(60_000);
  expect(tokens.readToken(token)).toBeNull();
});

test("a token that somebody changed is none", () => {
  const tokens = new AccessTokens(engine);
  const token = tokens.makeToken({ ...caller, expiresAtMs: Date.now() + 60_000 });
  const [header = "", payload = "", signature = ""] = token.split(".");
  const claims = { ...JSON.parse(atob(payload)), sub: "oleg" };
  const forged = Buffer.from(JSON.stringify(claims)).toString("base64url");
  // The last one keeps a genuine header and signature around claims that name another user.
  for (const bad of ["", "x", `${header}.${payload}`, `${header}.${forged}.${signature}`]) {
    expect(tokens.readToken(bad)).toBeNull();
  }
});
