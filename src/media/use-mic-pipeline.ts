import { useEffect, useEffectEvent, useMemo, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { pageLog } from "@/telemetry/page-log";
import type { MediaTrack } from "./media-room";
import { MicPipeline, type MicPipelineOptions } from "./mic-pipeline";
import { krispBvcStore, krispQualityStore, micGainStore } from "./microphone-settings";

const log = (message: string, fields: object) => pageLog("web", "info", `[mic] ${message}`, fields);
const fail = (error: unknown) =>
  pageLog("web", "error", "[mic] failed to attach pipeline", { error: String(error) });

function report(pipeline: MicPipeline, startedAt: number, trackSid: string): void {
  const attachMs = Math.round(performance.now() - startedAt);
  appTelemetry.event("calls.mic.pipeline", { ...pipeline.diagnostics(), attachMs, trackSid });
}

/** Sends the microphone through a pipeline that follows what the user chooses. */
export function useMicPipeline(
  microphone: MediaTrack | undefined,
  noiseFilterEnabled: boolean,
): void {
  const quality = useValue(krispQualityStore);
  const bvc = useValue(krispBvcStore);
  const options: MicPipelineOptions = useMemo(
    () => ({ enabled: noiseFilterEnabled, quality, bvc }),
    [noiseFilterEnabled, quality, bvc],
  );
  const current = useRef<MicPipeline | null>(null);
  // One change after another: a late end of one pipeline would end the next.
  const turn = useRef(Promise.resolve());
  const media = microphone?.media;
  const trackSid = microphone?.sid ?? "";

  const createPipeline = useEffectEvent(() => {
    log("attaching pipeline", {
      krispEnabled: noiseFilterEnabled,
      quality,
      bvc,
      hasExistingProcessor: media?.processor !== undefined,
      trackSid,
    });
    return new MicPipeline(options, () => micGainStore.get());
  });

  useEffect(() => {
    if (!media) return;
    let isOver = false;
    const attach = async () => {
      if (isOver) return;
      const startedAt = performance.now();
      const pipeline = createPipeline();
      await media.setProcessor(pipeline);
      if (isOver) return;
      current.current = pipeline;
      report(pipeline, startedAt, trackSid);
      const publishedDeviceId = media.mediaStreamTrack.getSettings().deviceId;
      log("pipeline attached", { processorName: pipeline.name, publishedDeviceId });
    };
    turn.current = turn.current.then(attach).catch(fail);
    return () => {
      isOver = true;
      current.current = null;
      // The track may be gone.
      turn.current = turn.current.then(() => media.stopProcessor()).catch(() => {});
    };
  }, [media, trackSid]);

  useEffect(() => {
    const change = async () => {
      const pipeline = current.current;
      if (!pipeline || pipeline.options === options) return;
      const startedAt = performance.now();
      await pipeline.change(options);
      if (pipeline === current.current) report(pipeline, startedAt, trackSid);
    };
    turn.current = turn.current.then(change).catch(fail);
  }, [options, trackSid]);

  useEffect(() => micGainStore.listen((percent) => current.current?.setGain(percent)), []);
}
