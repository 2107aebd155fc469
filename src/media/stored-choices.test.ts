// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";

// The stores live in their modules, so each test imports them afresh after filling the storage,
// and none sees what an earlier one left.
beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
});

// "ultra" is no known quality and gives "medium". The text `"70"` with its quotes parses to a
// string, not a number, so the gain is 100; a bare 70 parses to the number.
test.each([
  [undefined, undefined, "medium", 100],
  ["ultra", '"70"', "medium", 100],
  ["low", "70", "low", 70],
])("a filter stored as %s and a gain as %s", async (storedQuality, storedGain, quality, gain) => {
  if (storedQuality) localStorage.setItem("ulmera:call:krisp-quality", storedQuality);
  if (storedGain) localStorage.setItem("ulmera:call:mic-gain", storedGain);
  const { krispQualityStore, micGainStore } = await import("./microphone-settings");
  expect([krispQualityStore.get(), micGainStore.get()]).toEqual([quality, gain]);
});

test("another tab changes the quality of the filter, but not how loud this one sends", async () => {
  const { krispQualityStore, micGainStore } = await import("./microphone-settings");
  // Browsers send this event only to the other tabs, so the test dispatches it itself.
  const written = (key: string, newValue: string) =>
    window.dispatchEvent(new StorageEvent("storage", { key, newValue }));
  written("ulmera:call:krisp-quality", "high");
  written("ulmera:call:mic-gain", "20");
  expect([krispQualityStore.get(), micGainStore.get()]).toEqual(["high", 100]);
});

// Broken JSON and a list both count as empty, while a bad entry costs only itself: "boris" goes,
// "anna" stays.
test.each([
  ["{", {}],
  ['["a"]', {}],
  ['{"anna":150,"boris":"loud"}', { anna: 150 }],
])("volumes stored as %s", async (text, known) => {
  localStorage.setItem("ulmera:participant-volumes", text);
  const { participantVolumesStore } = await import("./volumes");
  expect(Object.fromEntries(participantVolumesStore.byId())).toEqual(known);
  participantVolumesStore.setKey("clara", 35);
  expect(JSON.parse(localStorage.getItem("ulmera:participant-volumes") as string)).toEqual({
    ...known,
    clara: 35,
  });
});
