// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import {
  CallGrant,
  CallParticipantSchema,
  DegradationPreference,
  MediaPolicySchema,
  VideoCodec,
} from "@proto/ulmera/v1/domain/call_pb";
import { afterEach, beforeEach, expect, test } from "vitest";
import { callReconnectingStore } from "@/derived/calls/call-session";
import { raisedHandsStore, toggleRaiseHand } from "@/derived/calls/raised-hands";
import { reactionsStore, sendReaction } from "@/derived/calls/reactions";
import { callTalkers } from "@/derived/calls/talkers";
import { micEnabledStore } from "@/media/local-media";
import { isSending } from "@/media/media-room";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { micMutedStore, toggleMic } from "@/widgets/calls/call-mic";
import { readReaction } from "./reaction-message";
import { callRoomOptions } from "./room-options";
import { wireCallRoom } from "./wire-call-room";

/**
 * The roster row that `grant` writes and the talkers the tests read both use this id, so it has to
 * be the one given to `wireCallRoom`.
 */
const callId = "call";
let client: TestClient;
let room: MadeUpRoom;
let unwire: () => void;

beforeEach(() => {
  client = new TestClient();
  // The room's own participant bears the client's id, because reactions and hands are stored by
  // identity and the tests look them up by `client.selfId`.
  room = new MadeUpRoom({ identity: client.selfId, name: "Anna" });
  // The roster has to stand before the wiring: `obeyGrants` looks at it once right away, and after
  // that at each change.
  grant(CallGrant.SPEAK, CallGrant.SHARE_SCREEN, CallGrant.RAISE_HAND);
  unwire = wireCallRoom(room, callId);
});
// One test unwires the room itself, so the function that `wireCallRoom` returns has to bear a
// second call.
afterEach(() => unwire());

/**
 * Replaces the whole roster of the call with the user alone, who then holds exactly these grants.
 * Called with nothing, it leaves them in the call without a right.
 */
function grant(...grants: CallGrant[]): void {
  const me = create(CallParticipantSchema, { userId: uuidFromString(client.selfId), grants });
  client.world.tables.callParticipants.setKey(callId, [me]);
}

test("whoever loses a right stops sending, and begins again only by themselves", async () => {
  await room.local.setMicrophoneEnabled(true);
  await room.local.setScreenShareEnabled(true);
  const sent = () =>
    (["microphone", "screen_share"] as const).filter((source) => isSending(room.local, source));
  // SHARE_SCREEN is gone, so the rule for `screen_share` stops that track while the microphone
  // goes on. Nothing is awaited before the check: the roster's listener has to act within
  // `setKey`.
  grant(CallGrant.SPEAK);
  expect(sent()).toEqual(["microphone"]);
  grant();
  // Both rights are back, yet the list stays empty, since `obeyGrants` only ever stops a source.
  // It takes `toggleMic` to send again.
  grant(CallGrant.SPEAK, CallGrant.SHARE_SCREEN);
  expect(sent()).toEqual([]);
  toggleMic();
  expect(sent()).toEqual(["microphone"]);
});

/** What happens at once is shown together. */
const shown = () => Promise.resolve();

test("a hand goes up and down, and with its owner", async () => {
  const boris = room.join("boris");
  void boris.setAttributes({ hand: "1" });
  toggleRaiseHand();
  // `showSoon` puts off the stores' update to a microtask, so a check without this wait would
  // still see the old hands.
  await shown();
  // Both sides are sorted, as the order of the two hands is no part of what is promised.
  expect([...raisedHandsStore.keys()].sort()).toEqual(["boris", client.selfId].sort());
  toggleRaiseHand();
  await shown();
  expect([...raisedHandsStore.keys()]).toEqual(["boris"]);
  // Boris never lowers his hand. It goes because `factsOf` reads hands from the participants who
  // are there.
  room.leave(boris);
  await shown();
  expect(raisedHandsStore.size).toBe(0);
});

test("a reaction goes out as others expect it, and shows here at once", () => {
  sendReaction("🎉");
  // The text is compared as a whole, with `t` before `emoji`, so a changed key or an added field
  // fails here. No wait is needed: the sender shows the reaction by itself, not by way of
  // `showSoon`.
  expect(new TextDecoder().decode(room.sent[0])).toBe('{"t":"reaction","emoji":"🎉"}');
  expect(reactionsStore.get(client.selfId)?.map(({ emoji }) => emoji)).toEqual(["🎉"]);
});

// Key order and additional fields don't matter. An emoji that is no string, another `t`, a JSON
// null and broken JSON all give null instead of throwing.
test.each([
  ['{"emoji":"🔥","t":"reaction","size":3}', "🔥"],
  ['{"t":"reaction","emoji":3}', null],
  ['{"t":"poke","emoji":"🔥"}', null],
  ["null", null],
  ["{", null],
])("the message %s is the reaction %s", (text, emoji) => {
  expect(readReaction(new TextEncoder().encode(text))).toBe(emoji);
});

test("a room that ends or begins anew switches nothing off", async () => {
  await room.local.setMicrophoneEnabled(true);
  await shown();
  for (const state of ["reconnecting", "disconnected"] as const) {
    // The track ends before the state changes, and both are looked at in one microtask. By then
    // `factsOf` gives null for `sent`, so `show` leaves the microphone's stores as they were:
    // enabled and not muted.
    room.local.end("microphone");
    room.changeState(state);
    await shown();
    expect([micEnabledStore.get(), micMutedStore.get()]).toEqual([true, false]);
  }
});

test("what a room has said is over when it closes", async () => {
  room.join("boris").speak();
  // This state counts as reconnecting, though the tracks are kept in it.
  room.changeState("signalReconnecting");
  await shown();
  expect([callTalkers.get(callId), callReconnectingStore.get()]).toEqual([["boris"], true]);
  unwire();
  // The talkers' entry is removed, not emptied: undefined is expected here, not an empty list.
  expect([callTalkers.get(callId), callReconnectingStore.get()]).toEqual([undefined, false]);
  // The handler was taken back with the wiring, so this press must not reach the room any more.
  toggleMic();
  expect(isSending(room.local, "microphone")).toBe(false);
});

test("a room follows the policy for cameras, not for what the service doesn't do", () => {
  const { adaptiveStream, dynacast, publishDefaults, videoCaptureDefaults } = callRoomOptions(
    create(MediaPolicySchema, {
      camera: {
        ...{ width: 1280, height: 720, fps: 30, maxBitrateBps: 1_700_000, simulcast: true },
        codec: VideoCodec.VP8,
        degradation: DegradationPreference.UNSPECIFIED,
      },
    }),
  );
  // The policy alone would give true for the first two; `callRoomOptions` sets them after
  // spreading it. `toEqual` takes an undefined key for a missing one, so an unspecified
  // degradation needs no line here.
  expect({ adaptiveStream, dynacast, publishDefaults, videoCaptureDefaults }).toEqual({
    adaptiveStream: false,
    dynacast: false,
    publishDefaults: {
      videoEncoding: { maxBitrate: 1_700_000, maxFramerate: 30 },
      videoCodec: "vp8",
      simulcast: true,
    },
    videoCaptureDefaults: { resolution: { width: 1280, height: 720, frameRate: 30 } },
  });
});
