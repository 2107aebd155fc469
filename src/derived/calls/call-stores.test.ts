// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { CallGrant, CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { withCallGrant } from "./moderation";
import { raisedHandsStore, setRaisedHands } from "./raised-hands";
import { clearReactions, reactionsStore, showReaction } from "./reactions";

const emojis = (identity: string) => reactionsStore.get(identity)?.map(({ emoji }) => emoji);

beforeEach(() => {
  // The preferences are imported inside the test, after the storage is filled. Without the reset,
  // later rows would get the stores made for the first one.
  vi.resetModules();
  localStorage.clear();
});
afterEach(() => void vi.useRealTimers());

// A missing text and one that isn't understood, such as "0" or "1", both give the default: sound
// on, own tile shown. Only "true" and "false" change it.
test.each([
  [undefined, undefined, true, false],
  ["0", "1", true, false],
  ["false", "true", false, true],
])("sound stored as %s and the own tile as %s", async (sound, ownTile, hasSound, hidesSelf) => {
  if (sound) localStorage.setItem("ulmera:call:stream-audio", sound);
  if (ownTile) localStorage.setItem("ulmera:call:layout-hide-self", ownTile);
  const { hideSelfStore, streamAudioStore } = await import("./preferences");
  expect([streamAudioStore.get(), hideSelfStore.get()]).toEqual([hasSound, hidesSelf]);
});

// Anna's first reaction goes at 4000 ms and her second at 5000, which removes her row. Boris's
// cleared one still has its timer, due at 5000 too; it must leave alone the reaction he got at
// 4000.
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
  // Clara stays ahead of Boris because her row is never taken out and put back; he is added behind
  // her.
  expect([...raisedHandsStore.keys()]).toEqual(["clara", "boris"]);
});

// In order: the unspecified right is dropped, a held one is taken, a held one isn't doubled, and
// somebody without an entry begins with an empty list.
test.each([
  [[CallGrant.SPEAK, CallGrant.UNSPECIFIED], CallGrant.VIDEO, true, [1, 2]],
  [[CallGrant.SPEAK, CallGrant.VIDEO], CallGrant.SPEAK, false, [2]],
  [[CallGrant.SPEAK, CallGrant.VIDEO], CallGrant.SPEAK, true, [1, 2]],
  [null, CallGrant.SPEAK, true, [1]],
])("rights %o with %s switched %s", (grants, grant, isOn, sent) => {
  const entry = grants && create(CallParticipantSchema, { grants });
  expect(withCallGrant(entry, grant, isOn)).toEqual(sent);
});
