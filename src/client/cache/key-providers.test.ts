import { afterEach, expect, test, vi } from "vitest";
import { FakeLocks } from "../tabs/testing/fake-locks";
import { LocalCacheKeyProvider } from "./key-providers";

afterEach(() => vi.unstubAllGlobals());

/** What one tab writes reaches the others a little later. */
function sharedStorage() {
  const entries = new Map<string, string>();
  return {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => setTimeout(() => entries.set(key, value), 50),
  };
}

test("tabs that begin at the same moment get the same key, and so does every later one", async () => {
  vi.stubGlobal("localStorage", sharedStorage());
  vi.stubGlobal("navigator", { locks: new FakeLocks().of("tab") });
  const getKey = () => new LocalCacheKeyProvider("anna").getRawKey();
  const [first, second] = await Promise.all([getKey(), getKey()]);
  expect(first).toHaveLength(32);
  expect([second, await getKey()]).toEqual([first, first]);
});
