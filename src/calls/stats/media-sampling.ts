/*
 * Measures the participants of a room on a timer and records the results as telemetry events. A
 * connect or reconnect opens a phase of 30 seconds with a look every second; outside it a look
 * comes every ten seconds. Each look plans the next one and, if telemetry is active and the room
 * connected, starts a round through the participants.
 */
import type { Unsubscribe } from "@/lib/store/value-store";
import type { MediaRoom } from "@/media/media-room";
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { Attributes } from "@/telemetry/operations";
import type { StatSampleMemory } from "./stat-samples";
import { collectTrackStats, type LayerStats, type TrackStats } from "./track-stats";

const JOIN_PHASE_MS = 30_000;
const JOIN_SAMPLE_MS = 1000;
const STEADY_SAMPLE_MS = 10_000;

/** What can be recorded of a sample: texts, switches and measured numbers, these with two decimals. */
export function sanitizeSampleFields(fields: object): Attributes {
  const kept: Attributes = {};
  for (const [name, value] of Object.entries(fields)) {
    if (typeof value === "string" || typeof value === "boolean") kept[name] = value;
    // Lists, undefined, NaN and infinities pass neither test and drop out; 12.3456 is kept as
    // 12.35.
    if (Number.isFinite(value)) kept[name] = Math.round(value * 100) / 100;
  }
  return kept;
}

/** Its lists don't pass: the heights become a text, and each layer an event of its own. */
const flattenTrackSample = (track: TrackStats) => ({
  ...track,
  publishedLayers: track.publishedLayerHeights?.join("/"),
});

/**
 * The rid comes after the spread, so that a missing one ends up as an empty text.
 */
const layerSampleFields = ({ sid, source }: TrackStats, layer: LayerStats) => ({
  sid,
  source,
  ...layer,
  rid: layer.rid ?? "",
});

/** Records what is measured of everybody: often after each connect, then now and then. */
export function startMediaSampling(room: MediaRoom, callId: string | null): Unsubscribe {
  const memory: StatSampleMemory = new Map();
  let joinedAt: number | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let isStopped = false;

  const isJoining = (time: number) => joinedAt !== null && time - joinedAt < JOIN_PHASE_MS;
  const schedule = () => {
    // Keeps a single timer, and lets a join replace a wait of ten seconds with one of a second.
    clearTimeout(timer);
    if (isStopped) return;
    timer = setTimeout(look, isJoining(performance.now()) ? JOIN_SAMPLE_MS : STEADY_SAMPLE_MS);
  };
  const look = () => {
    const isWorthIt = appTelemetry.active() && room.state.get() === "connected";
    // A round may outlast the interval. The look is then skipped, so that two rounds never share
    // the memory at once.
    if (isWorthIt && !isRunning) void sampleEverybody();
    schedule();
  };
  const sampleEverybody = async () => {
    isRunning = true;
    // One time for the whole round, so its samples can be matched.
    const time = performance.now();
    for (const participant of room.participants.get()) {
      try {
        const { connectionQuality, tracks } = await collectTrackStats(participant, memory, time);
        const about = {
          callId: callId ?? "",
          participantId: participant.identity,
          quality: connectionQuality,
          phase: isJoining(time) ? "join" : "steady",
          sinceJoinMs: joinedAt === null ? -1 : time - joinedAt,
        };
        const record = (name: string, fields: object) =>
          appTelemetry.event(name, sanitizeSampleFields({ ...about, ...fields }));
        for (const track of tracks) {
          record("calls.media.track", flattenTrackSample(track));
          for (const layer of track.layers ?? []) {
            record("calls.media.layer", layerSampleFields(track, layer));
          }
        }
      } catch {
        // The others are still worth looking at.
      }
    }
    isRunning = false;
  };
  const join = () => {
    joinedAt = performance.now();
    schedule();
  };

  const stopListening = room.listen(({ type }) => {
    if (type === "connected" || type === "reconnected") join();
  });
  // A room that is connected already won't announce it again, so its join phase counts from now.
  if (room.state.get() === "connected") join();
  else schedule();
  return () => {
    isStopped = true;
    clearTimeout(timer);
    stopListening();
  };
}
