/*
 * Checks how counters of tracks become rates and what is recorded of a call, in a made-up room
 * instead of a real connection. The first tests hand reports to collectTrackStats, two of them
 * with the time set by hand, so that rates come out as exact numbers. The later ones run
 * observeCallRoom on fake timers, catch what it gives to the telemetry and count it. Each test
 * gets a new room, and each observer must be stopped at the end.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { TrackSource } from "@/media/media-room";
import { MadeUpMedia, MadeUpRoom } from "@/media/testing/made-up-room";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { observeCallRoom } from "./observe-call-room";
import type { StatSampleMemory } from "./stat-samples";
import { collectTrackStats } from "./track-stats";

type Entry = Record<string, unknown> & { type: string };

/** A track of which the transport says what a test wants. */
class Measured extends MadeUpMedia {
  /**
   * The entries can be replaced between two samples, which is how a test lets the counters move
   * on.
   */
  constructor(
    public entries: readonly Entry[],
    readonly encodings: readonly Partial<RTCRtpEncodingParameters>[] = [],
  ) {
    super({} as MediaStreamTrack);
  }

  /**
   * Has just getParameters, the one method that sentLayers calls. The cast is for the type checker
   * alone; at run time the object is there.
   */
  override readonly sender = {
    getParameters: () => ({ encodings: this.encodings }),
  } as unknown as undefined;

  /**
   * Keyed by index, so that entries of one type don't displace each other and keep their order, on
   * which the picking of first and last entries rests.
   */
  override async statistics(): Promise<RTCStatsReport> {
    return new Map(this.entries.map((entry, index) => [`${index}`, entry]));
  }
}

let room: MadeUpRoom;
beforeEach(() => {
  room = new MadeUpRoom({ identity: "anna", name: "Anna" });
});

const sample = async (who: MadeUpRoom["local"], memory: StatSampleMemory, now: number) => {
  const { tracks } = await collectTrackStats(who, memory, now);
  return tracks[0];
};

/**
 * The sid is fixed because the keys in the memory begin with it: a later sample finds the same
 * counters again.
 */
function send(who: MadeUpRoom["local"], source: TrackSource, media: Measured): void {
  who.send(source, { sid: "TR_1", media });
}

test("what grows is known from the second sample on, and never shrinks", async () => {
  const boris = room.join("boris");
  const heard = (bytesReceived: number, concealedSamples: number, totalSamplesReceived: number) => [
    { type: "inbound-rtp", bytesReceived, concealedSamples, totalSamplesReceived, packetsLost: 3 },
    { type: "candidate-pair", nominated: false, state: "succeeded", currentRoundTripTime: 9 },
    { type: "candidate-pair", nominated: true, state: "succeeded", currentRoundTripTime: 0.038 },
  ];
  const media = new Measured(heard(10_000, 0, 48_000));
  send(boris, "microphone", media);
  const memory: StatSampleMemory = new Map();
  const first = await sample(boris, memory, 0);
  expect(first).toMatchObject({ packetsLost: 3, rttMs: 38 });
  expect([first?.bitrateKbps, first?.concealedPct, first?.jitterMs]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  // 40,000 more bytes in 1 s are 320,000 bits, so 320 kbit/s; 480 of the 48,000 new samples are 1
  // %.
  media.entries = heard(50_000, 480, 96_000);
  expect(await sample(boris, memory, 1000)).toMatchObject({ bitrateKbps: 320, concealedPct: 1 });
  // 0 s have passed since the last sample, so there is no rate.
  expect((await sample(boris, memory, 1000))?.bitrateKbps).toBeUndefined();
  // The byte counter falls from 50,000 to 100, and its growth is held at 0 instead of going
  // negative.
  media.entries = heard(100, 0, 480);
  expect(await sample(boris, memory, 2000)).toMatchObject({ bitrateKbps: 0, lostDelta: 0 });
});

test("a video that is sent in layers says why its highest one isn't better", async () => {
  const layer = (rid: string, frameHeight: number, qualityLimitationReason: string) => ({
    ...{ type: "outbound-rtp", rid, frameHeight, qualityLimitationReason, bytesSent: 1000 },
  });
  // The layers stand out of order here, so the result shows the sorting by height: 180, 360, 720.
  // The track takes its limitation from the last of them, "f".
  const media = new Measured(
    [
      layer("f", 720, "bandwidth"),
      layer("q", 180, "none"),
      layer("h", 360, "cpu"),
      { type: "remote-inbound-rtp", roundTripTime: 0.05, jitter: 0.004 },
      { type: "candidate-pair", nominated: true, state: "succeeded", currentRoundTripTime: 9 },
    ],
    [{ rid: "q", active: false, maxBitrate: 250_000, maxFramerate: 15 }],
  );
  send(room.local, "camera", media);
  const track = await sample(room.local, new Map(), 0);
  expect(track).toMatchObject({ qualityLimitationReason: "bandwidth", rttMs: 50, jitterMs: 4 });
  expect(track?.layers?.map(({ rid }) => rid)).toEqual(["q", "h", "f"]);
  expect(track?.layers?.[0]).toMatchObject({ inactive: true, targetBitrateKbps: 250 });
});

test("a track that can't be measured leaves the others as they are", async () => {
  const boris = room.join("boris");
  const broken = new Measured([]);
  // Just the measuring fails, so the layer heights are still reported, without the 0 and in
  // ascending order.
  broken.statistics = () => Promise.reject(new Error("closed"));
  boris.send("camera", { media: broken, layerHeights: [720, 0, 180] });
  boris.send("microphone", { media: new Measured([{ type: "inbound-rtp", jitter: Number.NaN }]) });
  const { tracks, connectionQuality } = await collectTrackStats(boris, new Map());
  expect(connectionQuality).toBe(2);
  expect(tracks).toMatchObject([{ publishedLayerHeights: [180, 720] }, { source: "microphone" }]);
  expect(tracks[1]?.jitterMs).toBeUndefined();
});

describe("what is recorded of a call", () => {
  let stop: () => void;
  let events: [name: string, fields: Record<string, unknown>][];
  const ends: unknown[] = [];
  const named = (name: string) => events.filter((event) => event[0] === name).map(([, of]) => of);

  beforeEach(() => {
    vi.useFakeTimers();
    events = [];
    ends.length = 0;
    vi.spyOn(appTelemetry, "active").mockReturnValue(true);
    // Looks up the events variable at each call, so countIn can put a new array there and count
    // from zero.
    vi.spyOn(appTelemetry, "event").mockImplementation((name, fields = {}) => {
      events.push([name, fields]);
    });
    vi.spyOn(appTelemetry, "headless").mockReturnValue({
      // The error is kept as text: even a missing one becomes a string, which expect.anything()
      // accepts.
      start: () => ({ context: {}, end: (outcome, error) => ends.push([outcome, `${error}`]) }),
      event: () => {},
      state: () => () => {},
    });
  });
  afterEach(() => {
    // The tests have already stopped it once when they pass, so a second stop must do no harm.
    stop();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  test("samples come every second after a connect, then every ten", async () => {
    room.join("boris").send("microphone", {
      media: new Measured([{ type: "inbound-rtp", jitter: 0.0031249 }]),
    });
    stop = observeCallRoom(room, "call");
    expect(events.map(([name]) => name)).toEqual(["calls.room.observed", "calls.connection"]);
    // The async form lets the awaited statistics settle while the time moves on.
    await vi.advanceTimersByTimeAsync(1000);
    const [first] = named("calls.media.track");
    expect(first).toMatchObject({ jitterMs: 3.12, phase: "join", sinceJoinMs: 1000, quality: 2 });
    expect(first).not.toHaveProperty("rttMs");
    const countIn = async (ms: number) => {
      events = [];
      await vi.advanceTimersByTimeAsync(ms);
      return named("calls.media.track").length;
    };
    // Together with the first sample that makes 30 in the first 30 s; the next 30 s bring only 3.
    expect(await countIn(29_000)).toBe(29);
    expect(await countIn(30_000)).toBe(3);
    room.tell({ type: "reconnected" });
    expect(await countIn(10_000)).toBe(10);
    stop();
    expect(await countIn(30_000)).toBe(0);
  });

  test.each([
    ["a line that comes back", "connected", null, "ok"],
    ["a call that the user leaves", "disconnected", 1, "cancelled"],
    ["a line that is lost for good", "disconnected", 14, "error"],
  ] as const)("%s ends its connect", (_, state, reason, outcome) => {
    stop = observeCallRoom(room, "call");
    room.changeState("connecting");
    room.changeState("reconnecting");
    room.changeState(state);
    // Both rows that end in "disconnected" pass through the same states, so only the reason told
    // here can set their outcomes apart.
    if (reason !== null) room.tell({ type: "disconnected", reason });
    expect(ends).toMatchObject([[outcome, expect.anything()]]);
    stop();
    expect(ends).toHaveLength(1);
  });
});
