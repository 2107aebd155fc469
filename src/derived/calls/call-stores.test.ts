// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { CallGrant, CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withCallGrant } from "./moderation";
import { raisedHandsStore, setRaisedHands } from "./raised-hands";
import { clearReactions, reactionsStore, showReaction } from "./reactions";

const emojis = (identity: string) => reactionsStore.get(identity)?.map(({ emoji }) => emoji);

beforeEach(() => {
  vi.resetModules();
  localStorage.clear();
});
afterEach(() => void vi.useRealTimers());

test.each([
  ["nothing", {}, { quality: "medium", gain: 100, hasStreamAudio: true, hidesSelf: false }],
  [
    "what nobody writes",
    {
      "ulmera:call:krisp-quality": "ultra",
      "ulmera:call:mic-gain": '"70"',
      "ulmera:call:stream-audio": "0",
      "ulmera:call:layout-hide-self": "1",
    },
    { quality: "medium", gain: 100, hasStreamAudio: true, hidesSelf: false },
  ],
  [
    "choices",
    {
      "ulmera:call:krisp-quality": "low",
      "ulmera:call:mic-gain": "70",
      "ulmera:call:stream-audio": "false",
      "ulmera:call:layout-hide-self": "true",
    },
    { quality: "low", gain: 70, hasStreamAudio: false, hidesSelf: true },
  ],
])("stored preferences of calls: %s", async (_, stored, expected) => {
  for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text);
  const preferences = await import("./preferences");
  expect({
    quality: preferences.krispQualityStore.get(),
    gain: preferences.micGainStore.get(),
    hasStreamAudio: preferences.streamAudioStore.get(),
    hidesSelf: preferences.hideSelfStore.get(),
  }).toEqual(expected);
});

test("another tab changes the quality of the filter, but not how loud this one sends", async () => {
  const { krispQualityStore, micGainStore } = await import("./preferences");
  const written = (key: string, newValue: string) =>
    window.dispatchEvent(new StorageEvent("storage", { key, newValue }));
  written("ulmera:call:krisp-quality", "high");
  written("ulmera:call:mic-gain", "20");
  expect([krispQualityStore.get(), micGainStore.get()]).toEqual(["high", 100]);
});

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

test("each reaction stays four seconds, and leaves with its participant", () => {
  vi.useFakeTimers();
  showReaction("anna", "🎉");
  vi.advanceTimersByTime(1000);
  showReaction("anna", "🔥");
  showReaction("boris", "🔥");
  vi.advanceTimersByTime(3000);
  expect([emojis("anna"), emojis("boris")]).toEqual([["🔥"], ["🔥"]]);
  clearReactions("boris");
  showReaction("boris", "👋");
  vi.advanceTimersByTime(1000);
  expect([reactionsStore.has("anna"), emojis("boris")]).toEqual([false, ["👋"]]);
});

test("hands that went down leave the others up", () => {
  setRaisedHands(["anna", "clara"]);
  setRaisedHands(["boris", "clara"]);
  expect([...raisedHandsStore.keys()]).toEqual(["clara", "boris"]);
});

test.each([
  [[CallGrant.SPEAK, CallGrant.UNSPECIFIED], CallGrant.VIDEO, true, [1, 2]],
  [[CallGrant.SPEAK, CallGrant.VIDEO], CallGrant.SPEAK, false, [2]],
  [[CallGrant.SPEAK, CallGrant.VIDEO], CallGrant.SPEAK, true, [1, 2]],
  [null, CallGrant.SPEAK, true, [1]],
])("rights %o with %s switched %s", (grants, grant, isOn, sent) => {
  const entry = grants && create(CallParticipantSchema, { grants });
  expect(withCallGrant(entry, grant, isOn)).toEqual(sent);
});
