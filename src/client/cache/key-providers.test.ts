// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const invoke = vi.hoisted(() => vi.fn());
vi.hoisted(() => {
  Object.assign(globalThis, { desktopBridge: { isDesktop: true, invoke, on: () => {} } });
});
vi.mock("@/identity/identity", () => ({ iamClient: { auth: { onAuthStateChange() {} } } }));
const { cacheKeyProvider } = await import("./key-providers");

beforeEach(() => localStorage.clear());
afterEach(() => void vi.clearAllMocks());

test("the system keeps the key; where it keeps none, the page does", async () => {
  invoke.mockResolvedValueOnce(btoa("key of the system"));
  expect(new TextDecoder().decode(await cacheKeyProvider("anna").getRawKey())).toBe(
    "key of the system",
  );
  expect(localStorage).toHaveLength(0);
  invoke.mockResolvedValue(null);
  const own = await cacheKeyProvider("anna").getRawKey();
  expect(own).toHaveLength(32);
  expect(await cacheKeyProvider("anna").getRawKey()).toEqual(own);
});

test("while the system's store is locked there is no key at all: another one would cost the cache", async () => {
  invoke.mockRejectedValue(new Error("locked"));
  const provider = cacheKeyProvider("anna");
  await expect(provider.getRawKey()).rejects.toThrow("locked");
  await expect(provider.getRawKey()).rejects.toThrow("locked");
  expect(invoke).toHaveBeenCalledTimes(1);
  expect(localStorage).toHaveLength(0);
});
