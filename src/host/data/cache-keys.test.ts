/*
 * Asks for cache keys over the fake host's channel and checks the file they are sealed in.
 */
import { readdirSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import { fakeHost } from "../testing/fake-host";
import { keepCacheKeys } from "./cache-keys";

test("a user's key stays the same, and nobody gets another one while the store is locked", async () => {
  const { host, ask, desktop } = fakeHost();
  keepCacheKeys(host);
  const keyOf = (namespace: string) => ask("cache_key_get", { namespace });
  const key = await keyOf("a/b");
  expect(Buffer.from(String(key), "base64")).toHaveLength(32);
  expect(await keyOf("a/b")).toBe(key);
  // The slash becomes an underscore, which keeps the file inside the folder.
  expect(readdirSync(host.userData)).toEqual(["cache-key-a_b.bin"]);

  desktop.hasKeyStore = false;
  // The lock is checked before the file is touched, so the stored key survives.
  expect(await keyOf("a/b")).toBeNull();
  desktop.hasKeyStore = true;
  expect(await keyOf("a/b")).toBe(key);
  rmSync(host.userData, { recursive: true });
});
