/*
 * Keeps a MicPipeline attached to the microphone's media as its processor. One effect replaces it
 * when the media, the track's id or a filter setting changes, with attaching and stopping queued
 * on a single promise chain. The other hands gain changes to the pipeline in `current`, so a new
 * gain needs no new pipeline.
 */
import { useEffect, useRef } from "react";
import type { MediaTrack } from "@/derived/calls/media-room";
import { krispBvcStore, krispQualityStore, micGainStore } from "@/derived/calls/preferences";
import { useValue } from "@/lib/store/hooks";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { pageLog } from "@/telemetry/page-log";
import { MicPipeline } from "./mic-pipeline";

/** Sends the microphone through a pipeline; another one when what it filters changes. */
export function useMicPipeline(
  microphone: MediaTrack | undefined,
  noiseFilterEnabled: boolean,
): void {
  const quality = useValue(krispQualityStore);
  const bvc = useValue(krispBvcStore);
  const current = useRef<MicPipeline | null>(null);
  // One change after another: a late end of the old pipeline would end the new one.
  const turn = useRef(Promise.resolve());
  const media = microphone?.media;
  const trackSid = microphone?.sid ?? "";

  useEffect(() => {
    if (!media) return;
    let isOver = false;
    const attach = async () => {
      // Asked when the queue gets here: of two quick changes, the first may be over before its
      // turn and is then skipped.
      if (isOver) return;
      pageLog("web", "info", "[mic] attaching pipeline", {
        krispEnabled: noiseFilterEnabled,
        quality,
        bvc,
        hasExistingProcessor: media.processor !== undefined,
        trackSid,
      });
      const options = { enabled: noiseFilterEnabled, quality, bvc };
      const pipeline = new MicPipeline(options, () => micGainStore.get());
      const startedAt = performance.now();
      await media.setProcessor(pipeline);
      // The change ended during the attaching. Its cleanup has already queued stopProcessor, so
      // this pipeline must not become the one that receives the gain.
      if (isOver) return;
      current.current = pipeline;
      appTelemetry.event("calls.mic.pipeline", {
        ...pipeline.diagnostics(),
        attachMs: Math.round(performance.now() - startedAt),
        trackSid,
      });
      pageLog("web", "info", "[mic] pipeline attached", {
        processorName: pipeline.name,
        publishedDeviceId: media.mediaStreamTrack.getSettings().deviceId,
      });
    };
    // The catch leaves the chain fulfilled, so the next change still gets its turn after a failed
    // one.
    turn.current = turn.current.then(attach).catch((error) => {
      pageLog("web", "error", "[mic] failed to attach pipeline", { error: String(error) });
    });
    return () => {
      isOver = true;
      current.current = null;
      // The track may be gone.
      turn.current = turn.current.then(() => media.stopProcessor()).catch(() => {});
    };
  }, [media, trackSid, noiseFilterEnabled, quality, bvc]);

  useEffect(() => micGainStore.listen((percent) => current.current?.setGain(percent)), []);
}
