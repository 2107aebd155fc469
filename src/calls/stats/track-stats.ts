/*
 * Turns the transport's raw reports into one flat record per track. For each track,
 * collectTrackStats first notes what is known without measuring, then lets measure read the report
 * and choose the sent or the received counters by whose track it is. Counters that only grow go
 * through a TrackSample, which compares them with the caller's memory. The same memory must
 * therefore be passed in each time, and the first sample has no rates or deltas. Times come out in
 * milliseconds and bitrates in kbit/s.
 */
import type {
  ConnectionQuality,
  MediaParticipant,
  MediaTrack,
  TrackMedia,
} from "@/media/media-room";
import {
  bitrateKbpsFromBytes,
  finiteOrNone,
  percentOfTotal,
  type StatSampleMemory,
  statDelta,
} from "./stat-samples";

/** One picture size in which a video is sent. */
export type LayerStats = {
  rid?: string | undefined;
  frameWidth?: number | undefined;
  frameHeight?: number | undefined;
  fps?: number | undefined;
  bitrateKbps?: number | undefined;
  /** What keeps it from being better: "none", "cpu", "bandwidth" or "other". */
  limitation?: string | undefined;
  /**
   * This and the next are the limits set on the sender's encoding, not something measured.
   */
  targetFps?: number | undefined;
  targetBitrateKbps?: number | undefined;
  /** Nobody wants it at the moment. */
  inactive?: boolean | undefined;
};

/** What the transport says of a track. Whatever isn't measured is absent. */
export type TrackStats = Pick<MediaTrack, "sid" | "source" | "kind" | "mimeType"> & {
  local: boolean;
  muted: boolean;
  enabled: boolean;
  subscribed: boolean;
  width?: number | undefined;
  height?: number | undefined;
  /** Ascending; of a video that somebody else sends. */
  publishedLayerHeights?: readonly number[] | undefined;

  /**
   * Bitrates and deltas need an earlier sample with the same memory, so they are absent at first.
   */
  bitrateKbps?: number | undefined;
  packetsDelta?: number | undefined;
  jitterMs?: number | undefined;
  rttMs?: number | undefined;
  availableBitrateKbps?: number | undefined;

  /**
   * From here to the layers: only for tracks that are sent.
   */
  encoderImplementation?: string | undefined;
  qualityLimitationReason?: string | undefined;
  targetBitrateKbps?: number | undefined;
  layers?: readonly LayerStats[] | undefined;

  packetsLost?: number | undefined;
  lostDelta?: number | undefined;

  /**
   * From here to the audio level: only for received audio. The percentages are shares of the
   * samples that came since the last sample, not of the whole call.
   */
  concealedPct?: number | undefined;
  concealmentEventsDelta?: number | undefined;
  accelerationPct?: number | undefined;
  decelerationPct?: number | undefined;
  jitterBufferMs?: number | undefined;
  audioLevel?: number | undefined;

  /**
   * From here on: only for received video. The sizes of a sent one are in its layers.
   */
  frameWidth?: number | undefined;
  frameHeight?: number | undefined;
  fps?: number | undefined;
  decoderImplementation?: string | undefined;
  framesDroppedDelta?: number | undefined;
  freezesDelta?: number | undefined;
  freezeMsDelta?: number | undefined;
};

export type ParticipantStats = {
  /** See `qualityNumbers`. */
  readonly connectionQuality: number;
  /**
   * One for each track, in the room's order, even where measuring failed.
   */
  readonly tracks: readonly TrackStats[];
};

/** As the media protocol numbers them; anything else is unknown. */
export const qualityNumbers = { poor: 0, good: 1, excellent: 2, lost: 3, unknown: -1 } as const;

export const qualityNumber = (quality: ConnectionQuality): number => qualityNumbers[quality];

type Entry = Readonly<Record<string, unknown>>;

/**
 * Empty text counts as missing.
 */
const textOrNone = (field: unknown): string | undefined =>
  typeof field === "string" && field !== "" ? field : undefined;

const scaled = (field: unknown, factor: number): number | undefined => {
  const value = finiteOrNone(field);
  return value === undefined ? undefined : value * factor;
};

/** The counters of one track at one moment. */
class TrackSample {
  /**
   * Keeps tracks apart in a shared memory, as in "TR_1:bytes".
   */
  readonly #prefix: string;
  readonly #memory: StatSampleMemory;
  readonly #now: number;

  constructor(sid: string, memory: StatSampleMemory, now: number) {
    this.#prefix = `${sid}:`;
    this.#memory = memory;
    this.#now = now;
  }

  /**
   * Call it once per counter in a sample: it stores the value it is given, so a second call would
   * compare the value with itself and yield 0.
   */
  growth(counter: string, value: unknown): number | undefined {
    const key = this.#prefix + counter;
    return statDelta(this.#memory, key, finiteOrNone(value), this.#now)?.growth;
  }

  bitrate(counter: string, bytes: unknown): number | undefined {
    const key = this.#prefix + counter;
    return bitrateKbpsFromBytes(this.#memory, key, finiteOrNone(bytes), this.#now);
  }
}

/** Takes one sample of everything that somebody sends. What can't be read is left out. */
export async function collectTrackStats(
  { isLocal, quality, tracks }: MediaParticipant,
  memory: StatSampleMemory,
  now = performance.now(),
): Promise<ParticipantStats> {
  const collected: TrackStats[] = [];
  for (const track of tracks.get()) {
    // Stands outside the try, so that the catch still has it to report.
    const known = describe(track, isLocal);
    try {
      const sample = new TrackSample(track.sid, memory, now);
      // If the statistics are refused, the memory stays as it was, and the next bitrate is
      // averaged over the longer gap.
      collected.push({ ...known, ...(await measure(track, isLocal, sample)) });
    } catch {
      collected.push(known);
    }
  }
  return { connectionQuality: qualityNumber(quality.get()), tracks: collected };
}

function describe(track: MediaTrack, isLocal: boolean): TrackStats {
  const { sid, source, kind, mimeType, dimensions, layerHeights } = track;
  // The filter makes a new array, so the sort doesn't reorder the track's own one.
  const heights = layerHeights.filter((height) => height > 0).sort((a, b) => a - b);
  return {
    ...{ sid, source, kind, mimeType },
    local: isLocal,
    muted: track.isMuted,
    enabled: track.isEnabled,
    subscribed: track.isSubscribed,
    width: dimensions?.width,
    height: dimensions?.height,
    publishedLayerHeights: !isLocal && kind === "video" && heights.length > 0 ? heights : undefined,
  };
}

async function measure(
  { kind, media }: MediaTrack,
  isLocal: boolean,
  sample: TrackSample,
): Promise<Partial<TrackStats>> {
  const report = await media?.statistics();
  if (!media || !report) return {};
  const entries: Entry[] = [...report.values()];
  const ofType = (type: string) => entries.filter((entry) => entry.type === type);
  const flow = isLocal
    ? sentStats(ofType("outbound-rtp"), kind, media, sample)
    : receivedStats(ofType("inbound-rtp").at(-1) ?? {}, kind, sample);
  // Without such an entry the empty default makes each field undefined, which scaled passes on.
  const [farEnd = {}] = ofType("remote-inbound-rtp");
  const [path = {}] = ofType("candidate-pair").filter(
    ({ nominated, state }) => nominated === true && state === "succeeded",
  );
  const available = isLocal ? path.availableOutgoingBitrate : path.availableIncomingBitrate;
  // A received track has its own jitter; for a sent one only the far end can tell it. Both come in
  // seconds: 0.004 becomes 4 ms.
  return {
    ...flow,
    jitterMs: flow.jitterMs ?? scaled(farEnd.jitter, 1000),
    // The far end measures the whole way of this very track.
    rttMs: scaled(farEnd.roundTripTime, 1000) ?? scaled(path.currentRoundTripTime, 1000),
    availableBitrateKbps: scaled(available, 0.001),
  };
}

/** The reasons and sizes of each layer, and the sum of all. */
function sentStats(
  entries: readonly Entry[],
  kind: MediaTrack["kind"],
  { sender }: TrackMedia,
  sample: TrackSample,
): Partial<TrackStats> {
  // Without this the sums would be 0, and the memory would hold a count that nobody measured.
  if (entries.length === 0) return {};
  const sum = (field: string) =>
    entries.reduce((total, entry) => total + (finiteOrNone(entry[field]) ?? 0), 0);
  // Entries without a target add 0, so a sum of 0 is taken as not reported.
  const target = sum("targetBitrate") / 1000;
  const layers = kind === "video" ? sentLayers(entries, sender, sample) : undefined;
  return {
    encoderImplementation: entries
      .map(({ encoderImplementation }) => textOrNone(encoderImplementation))
      .find(Boolean),
    bitrateKbps: sample.bitrate("bytes", sum("bytesSent")),
    packetsDelta: sample.growth("packets", sum("packetsSent")),
    targetBitrateKbps: target > 0 ? target : undefined,
    layers,
    qualityLimitationReason: layers
      ? layers.at(-1)?.limitation
      : textOrNone(entries.at(-1)?.qualityLimitationReason),
  };
}

function sentLayers(
  entries: readonly Entry[],
  sender: RTCRtpSender | undefined,
  sample: TrackSample,
): LayerStats[] {
  // An encoding without a rid is kept under "", where an entry without one looks it up. With no
  // sender the map is empty.
  const encodings = new Map(
    sender?.getParameters().encodings.map((encoding) => [encoding.rid ?? "", encoding]),
  );
  return entries
    .map((entry): LayerStats => {
      // Without a rid the layer's counter is "TR_1::bytes", which doesn't clash with the track's
      // sum under "TR_1:bytes".
      const rid = textOrNone(entry.rid);
      const encoding = encodings.get(rid ?? "");
      return {
        rid,
        frameWidth: finiteOrNone(entry.frameWidth),
        frameHeight: finiteOrNone(entry.frameHeight),
        fps: finiteOrNone(entry.framesPerSecond),
        bitrateKbps: sample.bitrate(`${rid ?? ""}:bytes`, entry.bytesSent),
        limitation: textOrNone(entry.qualityLimitationReason),
        targetFps: finiteOrNone(encoding?.maxFramerate),
        targetBitrateKbps: scaled(encoding?.maxBitrate, 0.001),
        inactive: encoding && !encoding.active,
      };
    })
    .sort((a, b) => (a.frameHeight ?? 0) - (b.frameHeight ?? 0));
}

/**
 * With an empty entry each field is undefined and nothing is stored. The loss is given twice: as
 * the total and as its growth.
 */
const receivedStats = (
  entry: Entry,
  kind: MediaTrack["kind"],
  sample: TrackSample,
): Partial<TrackStats> => ({
  bitrateKbps: sample.bitrate("bytes", entry.bytesReceived),
  packetsLost: finiteOrNone(entry.packetsLost),
  lostDelta: sample.growth("lost", entry.packetsLost),
  packetsDelta: sample.growth("packets", entry.packetsReceived),
  jitterMs: scaled(entry.jitter, 1000),
  ...(kind === "video"
    ? collectInboundVideoStats(entry, sample)
    : collectInboundAudioStats(entry, sample)),
});

function collectInboundAudioStats(entry: Entry, sample: TrackSample): Partial<TrackStats> {
  // Read once and shared by all the percentages below, since a second reading would give 0.
  const samples = sample.growth("samples", entry.totalSamplesReceived);
  const share = (counter: string, value: unknown) =>
    percentOfTotal(sample.growth(counter, value), samples);
  // The delay is in seconds, summed over the emitted samples: a growth of 2,400 s over 48,000
  // samples is 50 ms for each.
  const delay = sample.growth("jbDelay", entry.jitterBufferDelay);
  const emitted = sample.growth("jbEmitted", entry.jitterBufferEmittedCount);
  return {
    concealedPct: share("concealed", entry.concealedSamples),
    concealmentEventsDelta: sample.growth("concealEvents", entry.concealmentEvents),
    accelerationPct: share("accel", entry.removedSamplesForAcceleration),
    decelerationPct: share("decel", entry.insertedSamplesForDeceleration),
    jitterBufferMs: delay !== undefined && emitted ? (delay / emitted) * 1000 : undefined,
    // A page that mixes the sound itself is told 0, whatever plays.
    audioLevel: finiteOrNone(entry.audioLevel) || undefined,
  };
}

const collectInboundVideoStats = (entry: Entry, sample: TrackSample): Partial<TrackStats> => ({
  frameWidth: finiteOrNone(entry.frameWidth),
  frameHeight: finiteOrNone(entry.frameHeight),
  fps: finiteOrNone(entry.framesPerSecond),
  decoderImplementation: textOrNone(entry.decoderImplementation),
  framesDroppedDelta: sample.growth("dropped", entry.framesDropped),
  freezesDelta: sample.growth("freezes", entry.freezeCount),
  freezeMsDelta: scaled(sample.growth("freezeDur", entry.totalFreezesDuration), 1000),
});
