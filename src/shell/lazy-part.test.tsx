// @vitest-environment happy-dom
import { Suspense, useLayoutEffect } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { SyncPhase } from "@/wire/phases";
import { lazyPart, PartPlace } from "./lazy-part";
import { watchStaleChunks } from "./stale-code";
import { TestClient } from "./testing/test-client";

// Both parts wait for the same promise, so they differ only in what stands around them.
// `PartPlace` reads the arrival outside of its `Suspense` and draws the loaded component directly,
// while the bare `Suspense` is left to React's own delay.
test("a part stands in its place before React would let it out of a Suspense", async () => {
  const shown: string[] = [];
  let arrive = () => {};
  const code = new Promise<void>((resolve) => (arrive = resolve));
  const partNamed = (name: string) =>
    lazyPart(async () => {
      await code;
      return () => {
        // A layout effect runs when React commits, so `shown` records the order in which the parts
        // took their places, not the order in which they loaded.
        useLayoutEffect(() => void shown.push(name));
        return null;
      };
    });
  // The held part is created and rendered first, so the expected order can't come from its
  // position.
  const [Held, Placed] = [partNamed("held"), partNamed("placed")];
  const roots = [document.createElement("div"), document.createElement("div")].map((container) => ({
    container,
    root: createRoot(container),
  }));
  roots[0]?.root.render(
    <Suspense fallback="loading">
      <Held />
    </Suspense>,
  );
  roots[1]?.root.render(
    <PartPlace fallback="loading">
      <Placed />
    </PartPlace>,
  );
  // Both fallbacks must be on the page before the code arrives; without them there would be no
  // waiting to compare.
  await vi.waitUntil(() => roots.every(({ container }) => container.textContent === "loading"));
  arrive();
  await vi.waitUntil(() => shown.length === 2);
  expect(shown).toEqual(["placed", "held"]);
  for (const { root } of roots) root.unmount();
});

test("a part that was out of reach comes by itself once there is a line again", async () => {
  watchStaleChunks();
  const client = new TestClient();
  client.stores.syncPhase.set(SyncPhase.Reconnecting);
  clientAtom.set(client.asClient());
  // While this rejects, the server counts as out of reach, along with the sync phase set above.
  const ask = vi.fn().mockRejectedValue(new TypeError("Failed to fetch"));
  vi.stubGlobal("fetch", ask);
  const load = vi.fn(async () => () => "the part");
  // Only the first load fails, in the way Vite reports it: an event on the window, then the
  // rejection. The second call gets the part.
  load.mockImplementationOnce(async () => {
    const error = new Error("Failed to fetch dynamically imported module");
    window.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload: error }));
    throw error;
  });
  const Part = lazyPart(load);
  const container = document.createElement("div");
  const root = createRoot(container);
  root.render(
    <PartPlace>
      <Part />
    </PartPlace>,
  );
  await vi.waitUntil(() => container.querySelector("button"));
  ask.mockResolvedValue({ ok: true });
  client.stores.syncPhase.set(SyncPhase.Live);
  await vi.waitUntil(() => container.textContent === "the part");
  root.unmount();
  // The client and the stubbed `fetch` are global and would otherwise reach into later tests.
  clientAtom.set(null);
  vi.unstubAllGlobals();
});
