// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const invoke = vi.hoisted(() => vi.fn());
// Hoisted above the imports, so the bridge is already there when the key provider's module loads.
vi.hoisted(() => {
  Object.assign(globalThis, { desktopBridge: { isDesktop: true, invoke, on: () => {} } });
});
vi.mock("@/identity/identity", () => ({ iamClient: { auth: { onAuthStateChange() {} } } }));
const { cacheKeyProvider } = await import("./key-providers");

beforeEach(() => localStorage.clear());
afterEach(() => void vi.clearAllMocks());

test("the system keeps the key; where it keeps none, the page does", async () => {
  // The bridge answers in base64, and the provider is expected to give the decoded bytes.
  invoke.mockResolvedValueOnce(btoa("key of the system"));
  expect(new TextDecoder().decode(await cacheKeyProvider("anna").getRawKey())).toBe(
    "key of the system",
  );
  expect(localStorage).toHaveLength(0);
  invoke.mockResolvedValue(null);
  const own = await cacheKeyProvider("anna").getRawKey();
  expect(own).toHaveLength(32);
  // A failing bridge must lead to the same key as before, not to a new one.
  invoke.mockRejectedValue(new Error("no answer"));
  expect(await cacheKeyProvider("anna").getRawKey()).toEqual(own);
});
