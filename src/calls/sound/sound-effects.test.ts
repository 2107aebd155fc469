/*
 * Tests that the sound player sends one labelled track at a time into the current room and frees
 * itself after an end, a change of room or a failed download. Browser audio is replaced by fakes
 * that make no noise: a started source joins a shared set and stays until the test or the player
 * ends it. What was sent is read from the names of the room's local tracks.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { mediaRoomStore } from "@/media/media-room";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { TestClient } from "@/shell/testing/test-client";
import { type CallSound, SoundEffectPlayer } from "./sound-effects";

/** What plays at the moment; `end` lets it come to its end. */
let playing: Set<{ end: () => void }>;

class FakeContext {
  readonly state = "running";
  readonly currentTime = 0;
  readonly destination = { context: this };
  decodeAudioData = async () => ({});
  createMediaStreamDestination() {
    const track = { stop: vi.fn() };
    // The track is made once per destination, so asking again for the tracks gives the same one.
    return { context: this, stream: { getAudioTracks: () => [track] } };
  }
}

class FakeSource {
  onended = () => {};
  connect = () => {};
  readonly end = () => {
    // Deleting succeeds only for a source that is still playing, so stopping one that has already
    // ended doesn't report its end twice.
    if (playing.delete(this)) this.onended();
  };
  start = () => void playing.add(this);
  /**
   * Fields are set from top to bottom, so this has to stand below `end`.
   */
  stop = this.end;
}

const sound = (label: string): CallSound => ({ packId: "", fileId: label, label, source: "chat" });
/**
 * Putting a room into the store counts as entering it. Called a second time, it replaces the
 * earlier room, as when moving to the next call.
 */
const enterRoom = () => {
  const room = new MadeUpRoom({ identity: "anna", name: "Anna" });
  mediaRoomStore.set(room);
  return room;
};
const sent = (room: MadeUpRoom) => room.local.tracks.get().map(({ name }) => name);

beforeEach(() => {
  playing = new Set();
  new TestClient();
  vi.stubGlobal("AudioContext", FakeContext);
  vi.stubGlobal("AudioBufferSourceNode", FakeSource);
  // Gives a new response for each request, because a body can be read only once.
  vi.stubGlobal("fetch", async () => new Response("sound"));
});
afterEach(() => {
  mediaRoomStore.set(null);
  vi.unstubAllGlobals();
});

test("one sound at a time goes out under its label, and is taken back at its end", async () => {
  const room = enterRoom();
  const player = new SoundEffectPlayer();
  void player.play(sound("🎉 Party: all"));
  void player.play(sound("Horn"));
  // One sound starts two sources, as the next test shows with a single press. Two after two
  // presses therefore means that the second was ignored.
  await vi.waitFor(() => expect(playing.size).toBe(2));
  expect(sent(room)).toEqual(["audioeffect:🔊:🎉 Party: all"]);
  // Goes through a copy, since each end takes its source out of the set.
  for (const { end } of [...playing]) end();
  await vi.waitFor(() => expect(sent(room)).toEqual([]));
  // An empty label goes out as "sound".
  void player.play(sound(""));
  await vi.waitFor(() => expect(sent(room)).toEqual(["audioeffect:🔊:sound"]));
});

test("leaving silences a sound, and another one plays in the next call", async () => {
  enterRoom();
  const player = new SoundEffectPlayer();
  void player.play(sound("Horn"));
  await vi.waitFor(() => expect(playing.size).toBe(2));
  const next = enterRoom();
  // Checked without waiting: the old sound has to stop as soon as the room changes.
  expect(playing.size).toBe(0);
  void player.play(sound("Drum"));
  await vi.waitFor(() => expect(sent(next)).toEqual(["audioeffect:🔊:Drum"]));
});

test("a sound that can't be had leaves the player free", async () => {
  const room = enterRoom();
  const player = new SoundEffectPlayer();
  vi.stubGlobal("fetch", async () => new Response(null, { status: 404 }));
  // Awaited without a catch, so the test also fails if a missing file makes play reject.
  await player.play(sound("Gone"));
  vi.stubGlobal("fetch", async () => new Response("sound"));
  void player.play(sound("Bell"));
  await vi.waitFor(() => expect(sent(room)).toEqual(["audioeffect:🔊:Bell"]));
});
