/*
 * Runs the real capture code against a fake desktop host, fake graphs and a fake room, then checks
 * what is left in each. The fakes write to shared records: the order of host requests, which
 * graphs were closed, and what the room holds. The fakes are in place before the modules under
 * test are imported dynamically. By holding back startAnswer or publishing, a test can stop a
 * start halfway and let a stop overtake it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ValueStore } from "@/lib/store/value-store";
import type { LocalMediaParticipant, MediaRoom, MediaTrack } from "@/media/media-room";

/** What the host was asked, in order, and when it answers a start. */
const asked: string[] = [];
let startAnswer: Promise<unknown> = Promise.resolve({ sampleRate: 48_000 });
/**
 * Functions, so that a startAnswer replaced by a test is read when the request comes. A channel
 * without an entry, such as "stop-app-audio", answers undefined.
 */
const answers: Record<string, () => unknown> = {
  "is-app-audio-supported": () => true,
  "start-app-audio": () => startAnswer,
  "get-window-app-info": () => ({ pid: 7, icon: "aWNvbg==" }),
};
vi.stubGlobal("desktopBridge", {
  isDesktop: true,
  platform: "win32",
  async invoke(channel: string, data?: { candidate?: number }) {
    // The filter drops a missing candidate: a start for 12 is noted as "start-app-audio 12", a
    // stop as plain "stop-app-audio".
    asked.push([channel, data?.candidate].filter(Boolean).join(" "));
    return answers[channel]?.();
  },
});

/** Each graph gives a track that is named after its number. */
const graphs: { isClosed: boolean }[] = [];
vi.mock("./app-audio-graph", () => ({
  createAppAudioGraph: async () => {
    const graph = { isClosed: false };
    // push returns the new length, so the first graph after a reset gives "sound 1".
    const id = `sound ${graphs.push(graph)}`;
    return {
      track: { id, getSettings: () => ({}) },
      disconnect() {},
      async close() {
        graph.isClosed = true;
      },
    };
  },
}));

const { mediaRoomStore } = await import("@/media/media-room");
const { appAudioActiveStore, startAppAudioCapture, stopAppAudioCapture, windowHandleFromSourceId } =
  await import("./app-audio");

/** What is in the room and whether it is muted, and what the others are told of it. */
let heard: Map<string, boolean>;
let attributes: Record<string, string>;
/**
 * publishTrack waits for this before the track counts as heard.
 */
let publishing: Promise<void>;

/**
 * Enters a fresh room. A given picture becomes its screen_share track; a bare EventTarget is
 * enough, since the capture code only listens for "ended" on it.
 */
function join(picture?: EventTarget): void {
  heard = new Map();
  attributes = {};
  publishing = Promise.resolve();
  const media = picture && { mediaStreamTrack: picture };
  const tracks = media ? [{ source: "screen_share", media }] : [];
  const local = {
    tracks: new ValueStore(tracks as unknown as readonly MediaTrack[]),
    async publishTrack({ id }: MediaStreamTrack) {
      await publishing;
      heard.set(id, false);
      return { media: { setMuted: async (isMuted: boolean) => void heard.set(id, isMuted) } };
    },
    async unpublishTrack({ id }: MediaStreamTrack) {
      heard.delete(id);
    },
    async setAttributes(changes: Record<string, string>) {
      Object.assign(attributes, changes);
    },
  } as unknown as LocalMediaParticipant;
  mediaRoomStore.set({ local } as MediaRoom);
}

beforeEach(async () => {
  join();
  // The module keeps its state between tests. This stop asks the host too, so the records are
  // emptied after it.
  await stopAppAudioCapture();
  startAnswer = Promise.resolve({ sampleRate: 48_000 });
  asked.length = 0;
  graphs.length = 0;
});

test("one program is heard at a time, under its own name", async () => {
  await startAppAudioCapture(12, "Player", { startMuted: true });
  expect([...heard]).toEqual([["sound 1", true]]);
  expect(attributes).toEqual({
    "appAudio.title": "Player",
    "appAudio.icon": "aWNvbg==",
    "appAudio.pid": "7",
  });
  await startAppAudioCapture(13, "Game");
  expect([...heard]).toEqual([["sound 2", false]]);
  expect(attributes["appAudio.title"]).toBe("Game");
  expect(appAudioActiveStore.get()).toBe(true);
  const starts = asked.filter((channel) => /^(start|stop)/.test(channel));
  // Every start first silences what was there, so the full list also begins with a stop; the last
  // three show that 12 is stopped before 13 starts.
  expect(starts.slice(-3)).toEqual(["start-app-audio 12", "stop-app-audio", "start-app-audio 13"]);

  await stopAppAudioCapture();
  expect(heard.size).toBe(0);
  expect(attributes["appAudio.title"]).toBe("");
  expect(appAudioActiveStore.get()).toBe(false);
  expect(graphs.every(({ isClosed }) => isClosed)).toBe(true);
});

test.each(["host", "room"])(
  "a stop while the %s still thinks leaves nothing behind",
  async (who) => {
    let answer = () => {};
    const waiting = new Promise<void>((resolve) => {
      answer = resolve;
    });
    // The host case is held before any graph is built, the room case while the track is being
    // published.
    if (who === "host") startAnswer = waiting.then(() => ({ sampleRate: 48_000 }));
    else publishing = waiting;
    const starting = startAppAudioCapture(12, "Player");
    // A stop that came sooner would make the start quit before it asked the host for anything.
    await vi.waitFor(() => expect(asked).toContain("start-app-audio 12"));
    if (who === "room") await vi.waitFor(() => expect(graphs).toHaveLength(1));
    const stopping = stopAppAudioCapture();
    // Answered only after the stop was called, so the start comes back to find a newer wish.
    answer();
    await Promise.all([starting, stopping]);
    expect(heard.size).toBe(0);
    expect(appAudioActiveStore.get()).toBe(false);
    expect(asked.at(-1)).toBe("stop-app-audio");
    expect(graphs.every(({ isClosed }) => isClosed)).toBe(true);
  },
);

test("a host that can't capture a program leaves the room as it was", async () => {
  // Null has no sampleRate, so no graph is built. The title is "" because a start clears the
  // attributes before it asks the host.
  startAnswer = Promise.resolve(null);
  await startAppAudioCapture(12, "Player");
  expect([heard.size, attributes["appAudio.title"]]).toEqual([0, ""]);
});

test("the sound ends with the picture that it belongs to, and with the room", async () => {
  const picture = new EventTarget();
  join(picture);
  await startAppAudioCapture(12, "Player");
  picture.dispatchEvent(new Event("ended"));
  // Nobody awaits a stop that an event sets off, so the test polls for its result.
  await vi.waitFor(() => expect(heard.size).toBe(0));

  await startAppAudioCapture(12, "Player");
  expect(heard.size).toBe(1);
  // The store has no room now, so the track is taken back through the controller that the capture
  // kept from its start.
  mediaRoomStore.set(null);
  await vi.waitFor(() => expect(heard.size).toBe(0));
});

// An id of another kind, or one without digits, gives undefined and not NaN.
test.each([
  ["window:1234:0", 1234],
  ["screen:0:0", undefined],
  ["window:x:0", undefined],
])("the window of %s is %s", (id, handle) => {
  expect(windowHandleFromSourceId(id)).toBe(handle);
});
