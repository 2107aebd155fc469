// @vitest-environment happy-dom

import { create } from "@bufbuild/protobuf";
import { MediaPolicySchema, StreamTier } from "@proto/ulmera/v1/domain/call_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { streamAudioOf } from "@/media/sound-effect";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import { makeCallSession } from "@/shell/testing/test-client";

vi.stubGlobal("desktopBridge", {
  isDesktop: true,
  platform: "win32",
  async invoke(channel: string) {
    if (channel === "is-app-audio-supported") return true;
    if (channel === "start-app-audio") return { sampleRate: 48_000 };
    // The host's id yields a window handle, so streamGame starts the sound as well as the picture.
    if (channel === "stream-game-source") return { found: true, sourceId: "window:7:0", name: "G" };
  },
});
const track = (kind: string, id: string) =>
  Object.assign(new EventTarget(), { id, kind, getSettings: () => ({}), stop: vi.fn() });
let count = 0;
vi.mock("./app-audio-graph", () => ({
  createAppAudioGraph: async () => ({
    track: track("audio", `program ${++count}`),
    disconnect() {},
    async close() {},
  }),
}));

/**
 * Loaded with await, since static imports would run before the desktop bridge is stubbed above.
 */
const { setCallSession, screenTierStore } = await import("@/derived/calls/call-session");
const { mirrorLocalMediaState, sentBy } = await import("@/media/local-media");
const { mediaRoomStore } = await import("@/media/media-room");
const { startAppAudioCapture, stopAppAudioCapture } = await import("./app-audio");
const { changeStream, setStreamAudio, streamGame, switchScreenTier, toggleScreenShare } =
  await import("./share-screen");

let room: MadeUpRoom;
/** What the others see and hear, apart from the microphone. */
const sent = () =>
  room.local.tracks
    .get()
    .map(({ source, media }) => (media?.mediaStreamTrack as { id?: string })?.id ?? source);

/** The browser or the host asks the user, who answers like this. */
let choose: () => Promise<unknown>;
const streamOf = (...tracks: ReturnType<typeof track>[]) => ({
  getTracks: () => tracks,
  getVideoTracks: () => tracks.filter(({ kind }) => kind === "video"),
  getAudioTracks: () => tracks.filter(({ kind }) => kind === "audio"),
});

beforeEach(async () => {
  for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  // Looks up the answer at each call, so a test can replace it between two changes of the stream.
  vi.stubGlobal("navigator", { mediaDevices: { getDisplayMedia: () => choose() } });
  count = 0;
  room = new MadeUpRoom({ identity: "anna", name: "Anna" });
  // Sharing or stopping is decided by stores and not by the room itself, so each change in the
  // room is mirrored into them. The call after it clears what the room of the test before has
  // left.
  room.listen(() => mirrorLocalMediaState(sentBy(room.local)));
  mirrorLocalMediaState(sentBy(room.local));
  mediaRoomStore.set(room);
  // The capture lives in a module that all tests here share, so one still running would leak into
  // the next test.
  await stopAppAudioCapture();
});

test("a window with its own sound, then another one, then nothing", async () => {
  // Not awaited, as in the picker: the sound may start before its picture is there.
  void startAppAudioCapture(12, "Player", { isForPicture: true });
  await toggleScreenShare(room.local);
  await vi.waitFor(() => expect(sent()).toEqual(["screen_share", "program 1"]));

  // Nothing chosen: all goes on.
  choose = async () => Promise.reject(new DOMException("no", "NotAllowedError"));
  // The refusal is caught inside, so this resolves. The capture is still the one noted before the
  // question, and it stays.
  await changeStream(room.local);
  expect(sent()).toEqual(["screen_share", "program 1"]);

  choose = async () => {
    // Begins while the user is choosing, after changeStream has noted the earlier capture. That
    // one is ended by its wish, and this one goes on.
    void startAppAudioCapture(13, "Map", { isForPicture: true });
    return streamOf(track("video", "map"));
  };
  await changeStream(room.local);
  // Picture and sound arrive independently, so they are sorted before comparing.
  await vi.waitFor(() => expect(sent().sort()).toEqual(["map", "program 2"]));

  // A screen without sound: the one of the window before ends.
  choose = async () => streamOf(track("video", "desk"));
  // No new capture began during this choice, so the noted one is the current one and ends.
  await changeStream(room.local);
  await vi.waitFor(() => expect(sent()).toEqual(["desk"]));

  await toggleScreenShare(room.local);
  expect(sent()).toEqual([]);
});

test("a picture that doesn't come leaves no sound behind, and the sound alone needs none", async () => {
  const refuse = vi.spyOn(room.local, "setScreenShareEnabled");
  refuse.mockImplementation(async () => {
    // Refuses only once the sound is out; otherwise there might be nothing yet to clean up.
    await vi.waitFor(() => expect(sent()).toEqual(["program 1"]));
    throw new DOMException("no", "NotAllowedError");
  });
  await expect(streamGame(room.local, "Tidewater")).rejects.toThrow("no");
  await vi.waitFor(() => expect(sent()).toEqual([]));

  // Without isForPicture the stream is sound alone, and the toggle then ends it before it ever
  // asks the room for a screen.
  await startAppAudioCapture(12, "Player");
  expect(sent()).toEqual(["program 2"]);
  // Forgets the call made by streamGame, which would make the last check fail.
  refuse.mockClear();
  await toggleScreenShare(room.local);
  expect(sent()).toEqual([]);
  expect(refuse).not.toHaveBeenCalled();
});

test.each(["screen_share", "screen_share_audio"])(
  "a share whose %s the room refuses leaves nothing behind",
  async (refused) => {
    const picture = track("video", "map");
    choose = async () => streamOf(picture, track("audio", "song"));
    const publish = room.local.publishTrack.bind(room.local);
    vi.spyOn(room.local, "publishTrack").mockImplementation(async (one, options) => {
      if (options?.source === refused) throw new Error("not allowed");
      return publish(one, options);
    });
    await expect(changeStream(room.local)).rejects.toThrow("not allowed");
    // The picture is published first. If it is refused, stopping the tracks is enough; if only the
    // sound is refused, the picture is already out and has to be unpublished too.
    expect(picture.stop).toHaveBeenCalled();
    expect(sent()).toEqual([]);
  },
);

test("the quality is that of the policy, and the sound switch leaves the soundboard alone", async () => {
  const policy = create(MediaPolicySchema, { screen: [{ tier: StreamTier.BASIC, height: 720 }] });
  setCallSession(makeCallSession({ mediaPolicy: policy }));
  // The policy has no such tier, so the choice isn't even stored.
  await switchScreenTier(room.local, policy, StreamTier.ULTRA);
  expect(screenTierStore.get()).toBe(StreamTier.UNSPECIFIED);
  await switchScreenTier(room.local, policy, StreamTier.BASIC);
  expect(screenTierStore.get()).toBe(StreamTier.BASIC);

  // Comes from the same source as a stream's sound, so only its name can tell the two apart.
  room.local.send("screen_share_audio", { name: "audioeffect:🥁:Drums" });
  expect(streamAudioOf(room.local.tracks.get())).toBeUndefined();
  await startAppAudioCapture(12, "Player");
  const sound = streamAudioOf(room.local.tracks.get());
  if (sound) await setStreamAudio(sound, false);
  // First the soundboard, still heard, then the stream. The muted second entry also proves that
  // the sound was found above.
  expect(room.local.tracks.get().map(({ isMuted }) => isMuted)).toEqual([false, true]);
});
