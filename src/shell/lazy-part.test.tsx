// @vitest-environment happy-dom
import { Suspense, useLayoutEffect } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { lazyPart, PartPlace } from "./lazy-part";

test("a part stands in its place before React would let it out of a Suspense", async () => {
  const shown: string[] = [];
  let arrive = () => {};
  const code = new Promise<void>((resolve) => (arrive = resolve));
  const partNamed = (name: string) =>
    lazyPart(async () => {
      await code;
      return () => {
        useLayoutEffect(() => void shown.push(name));
        return null;
      };
    });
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
  await vi.waitUntil(() => roots.every(({ container }) => container.textContent === "loading"));
  arrive();
  await vi.waitUntil(() => shown.length === 2);
  expect(shown).toEqual(["placed", "held"]);
  for (const { root } of roots) root.unmount();
});
