/*
 * Checks the rules behind the tiles of a call without drawing one: which edge shows, how a picture
 * zooms, how a volume slider is divided, how rights change and which bot panel is found. The plain
 * arithmetic is called directly with numbers. Tests that need a client make their own TestClient,
 * fill its stores by hand and mock its calls, which setGrant and kick reach through the current
 * client. The last test puts a made-up room into the shared media store instead.
 */
import { create } from "@bufbuild/protobuf";
import { CallGrant, CallParticipantSchema } from "@proto/ulmera/v1/domain/call_pb";
import { DomainErrorSchema } from "@proto/ulmera/v1/domain/err_pb";
import { type Message, MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { toast } from "sonner";
import { expect, test, vi } from "vitest";
import { emptyWindow } from "@/client/world/timeline-window";
import { mediaRoomStore } from "@/media/media-room";
import { playAtChosenVolumes } from "@/media/play-volumes";
import { MadeUpMedia, MadeUpRoom } from "@/media/testing/made-up-room";
import { participantVolumesStore } from "@/media/volumes";
import { parseSoundEffect, soundEffectTrackName } from "@/schema/call-media";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { UlmeraError } from "@/wire/ulmera-error";
import { findBotCallPanelMessage } from "./bot-call-panel";
import { isStreamHeard, tileRing } from "./highlight";
import { kick, setGrant } from "./moderate";
import { volumeZones } from "./volume-zones";
import { keepCovering, unzoomed, zoomAt } from "./zoom";

/**
 * Every flag is off here, so a row of the table below names just those it turns on.
 */
const quiet = {
  isSpeaking: false,
  hasSoundEffect: false,
  isMaximized: false,
  isHandRaised: false,
  isStreamHeard: false,
  isBare: false,
};

// The rows with two flags fix an order: a sound effect beats a voice, a voice beats streamed sound
// and a raised hand, and streamed sound beats the hand. In full, a voice gives way to the
// maximized edge, yet a raised hand still shows.
test.each([
  ["a raised hand of somebody silent", { isHandRaised: true }, "hand"],
  ["a raised hand of somebody who speaks", { isHandRaised: true, isSpeaking: true }, "speaking"],
  ["a sound over a voice", { hasSoundEffect: true, isSpeaking: true }, "sound"],
  ["music", { isStreamHeard: true, isHandRaised: true }, "stream"],
  ["a voice over music", { isStreamHeard: true, isSpeaking: true }, "speaking"],
  ["in full, speaking", { isMaximized: true, isSpeaking: true }, "maximized"],
  ["in full, hand up", { isMaximized: true, isHandRaised: true }, "hand"],
  ["without an edge", { isBare: true, isSpeaking: true }, undefined],
])("the edge of a tile shows %s", (_, state, ring) => {
  expect(tileRing({ ...quiet, ...state })).toBe(ring);
});

test("quiet moments don't switch the light of streamed sound off", () => {
  // The last answer is fed back in, because the limit depends on whether the light is already on.
  // From off, 0.02 isn't enough but 0.03 is; once on, 0.01 keeps it and 0.005 ends it. So the
  // closing 0.02 is false again.
  let isHeard = false;
  const heard = [0.02, 0.03, 0.01, 0.005, 0.02].map((level) => {
    isHeard = isStreamHeard(level, isHeard);
    return isHeard;
  });
  expect(heard).toEqual([false, true, true, false, false]);
});

test.each([
  ["audioeffect:🔊:a: b", { emoji: "🔊", name: "a: b" }],
  ["audioeffect:🔊", null],
  ["music:🔊:a", null],
])("the sound of the track %s", (name, effect) => {
  // A name may hold colons itself: "a: b" comes back whole. A missing name or another prefix gives
  // null.
  expect(parseSoundEffect(name)).toEqual(effect);
  if (effect) expect(soundEffectTrackName(effect)).toBe(name);
});

test("a picture grows around the pointer and never leaves a gap", () => {
  const size = { width: 400, height: 200 };
  const middle = { x: 200, y: 100 };
  // Two steps of 0.12 give 1.24. The offset goes from 0 to -24 to -48, and 200 * 1.24 - 48 is 200
  // again, so the middle stays put.
  const twice = zoomAt(zoomAt(unzoomed, middle, true, size), middle, true, size);
  expect(twice.scale).toBeCloseTo(1.24);
  expect(middle.x * twice.scale + twice.x).toBeCloseTo(200);
  // 1.1 less a step would be 0.98, which is held at 1. At that scale the only offset that covers
  // the box is 0, so the picture also moves back.
  expect(zoomAt({ scale: 1.1, x: -40, y: 0 }, middle, false, size)).toEqual(unzoomed);
  // At twice the size x may lie between -400 and 0, and y between -200 and 0.
  expect(keepCovering({ scale: 2, x: 50, y: -900 }, size)).toEqual({ scale: 2, x: 0, y: -200 });
});

test.each([
  [150, 200, 120, { natural: 60, filled: 60, over: 15, thumbPx: 17.5 }],
  [40, 100, 100, { natural: 100, filled: 40, over: 0, thumbPx: 14 }],
])("a slider at %i of %i", (value, max, threshold, zones) => {
  // In the first row 120 of 200 is 60 percent, the 30 beyond it are 15, and the thumb is 10 + 0.75
  // * 10 pixels.
  expect(volumeZones(value, max, threshold)).toEqual(zones);
});

test("two quick changes of somebody's rights don't undo each other", async () => {
  const client = new TestClient();
  const [callId, targetUserId] = [randomUuid(), randomUuid()];
  const { SPEAK, VIDEO, SHARE_SCREEN } = CallGrant;
  const write = (grants: CallGrant[]) => {
    const entry = create(CallParticipantSchema, { userId: uuidFromString(targetUserId), grants });
    client.stores.callParticipants.setKey(callId, [entry]);
  };
  write([SPEAK, VIDEO, SHARE_SCREEN]);
  // The roster changes only once a timer has fired, which leaves a gap in which a second change
  // could read the old rights.
  client.calls.manageParticipant.mockImplementation(async (_call, _user, { grants }) => {
    await new Promise((resolve) => setTimeout(resolve));
    write(grants ?? []);
  });
  const target = { callId, targetUserId };
  // Side by side, the second would still find SPEAK in the roster and send it along with
  // SHARE_SCREEN. One after the other, it begins with what the first has left.
  await Promise.all([setGrant(target, SPEAK, false), setGrant(target, VIDEO, false)]);
  const sent = client.calls.manageParticipant.mock.calls.map(([, , { grants }]) => grants);
  expect(sent).toEqual([[VIDEO, SHARE_SCREEN], [SHARE_SCREEN]]);
});

test("only a refusal to remove somebody is a failure, not that they have just left", async () => {
  const client = new TestClient();
  const target = { callId: randomUuid(), targetUserId: randomUuid() };
  const answer = async (scope: "notFound" | "chat") => {
    const domain = create(DomainErrorSchema, { detail: { case: scope, value: {} } });
    // Both errors carry the same number and text, so only the scope can make the difference.
    client.calls.manageParticipant.mockRejectedValueOnce(new UlmeraError(5, "no", domain));
    // Test files share the history of the library.
    const before = toast.getHistory().length;
    // This resolves after a refusal too, since the error is caught inside; the toast is what can
    // be counted.
    await kick(target);
    return toast.getHistory().length - before;
  };
  expect([await answer("notFound"), await answer("chat")]).toEqual([0, 1]);
});

test("a bot's tile offers its newest controls of both timelines", () => {
  const { stores } = new TestClient();
  const bot = randomUuid();
  // The given fields are spread last, so each message can differ from a valid panel in one point.
  const panel = (createdAtMs: bigint, fields: Partial<Message> = {}) =>
    create(MessageSchema, {
      senderUserId: uuidFromString(bot),
      components: [{}],
      isCallPanel: true,
      createdAtMs,
      ...(fields as object),
    });
  const write = (timelineId: string, messages: Message[]) =>
    stores.windows.setKey(timelineId, { ...emptyWindow(), slices: [{ messages }], messages });
  const found = () => findBotCallPanelMessage(bot, ["main", "call", "unknown"]);
  write("main", [panel(5n), panel(7n, { isDeleted: true }), panel(8n, { isCallPanel: false })]);
  write("call", [panel(3n), panel(5n)]);
  // The deleted 7 and the 8 that is no call panel don't count. That leaves a 5 in both timelines,
  // and the one listed first wins.
  expect(found()?.timelineId).toBe("main");
  write("call", [panel(6n), panel(9n, { components: [] })]);
  // The 9 has no components, so the 6 is the newest that has something to offer.
  expect(found()).toMatchObject({ timelineId: "call", message: { createdAtMs: 6n } });
  expect(findBotCallPanelMessage("", ["main"])).toBeNull();
});

test("who was turned down stays so when they come back, on screen or not", async () => {
  const room = new MadeUpRoom({ identity: "anna", name: "Anna" });
  const media = () => new MadeUpMedia({} as MediaStreamTrack);
  // This runs before any room is set, and no tile is ever drawn, so the volumes can't depend on
  // either.
  playAtChosenVolumes();
  participantVolumesStore.setKey("boris", 30);
  mediaRoomStore.set(room);
  const [first, second, effect] = [media(), media(), media()];
  const boris = room.join("boris");
  boris.send("microphone", { media: first });
  boris.send("screen_share_audio", { media: effect, name: "audioeffect:🔊:tick" });
  await vi.waitFor(() => expect(first.volume).toBe(0.3));
  room.leave(boris);
  // The new track starts with a volume of its own, so the stored 30 must be applied once more.
  room.join("boris").send("microphone", { media: second });
  await vi.waitFor(() => expect(second.volume).toBe(0.3));
  participantVolumesStore.setKey("boris", 150);
  await vi.waitFor(() => expect(second.volume).toBe(1.5));
  // The sound effect came from the same person, but their chosen volume leaves it alone.
  expect(effect.volume).toBe(1);
});
