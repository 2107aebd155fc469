/*
 * Gives the microphone's media track a MicPipeline as its processor and keeps that pipeline in
 * step with the user's settings. One effect attaches and stops, and runs again only for another
 * track; a second hands changed options to the pipeline already attached; a third forwards the
 * gain. Attaching, changing and stopping are queued in `changes`, while `current` tells the
 * effects which pipeline is attached, if one is.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { OneByOne } from "@/lib/one-by-one";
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
  // A late end of one pipeline would end the next.
  const [changes] = useState(() => new OneByOne());
  const media = microphone?.media;
  const trackSid = microphone?.sid ?? "";

  // An effect event reads the newest settings without being a dependency, so a changed setting
  // doesn't attach everything anew.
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
      // The track may have changed during the wait. The stop that the cleanup queued then ends
      // this pipeline, and `current` must not point to it.
      if (isOver) return;
      current.current = pipeline;
      report(pipeline, startedAt, trackSid);
      const publishedDeviceId = media.mediaStreamTrack.getSettings().deviceId;
      log("pipeline attached", { processorName: pipeline.name, publishedDeviceId });
    };
    changes.run(attach).catch(fail);
    return () => {
      isOver = true;
      // Cleared at once and not in the queue, so that neither gain nor a waiting change reaches a
      // pipeline about to stop.
      current.current = null;
      // The track may be gone.
      changes.run(() => media.stopProcessor()).catch(() => {});
    };
  }, [media, trackSid, changes]);

  useEffect(() => {
    const change = async () => {
      const pipeline = current.current;
      // Comparing identity is enough, since useMemo keeps the object until a setting changes. A
      // change made while attaching waits its turn and then finds the pipeline here.
      if (!pipeline || pipeline.options === options) return;
      const startedAt = performance.now();
      await pipeline.change(options);
      if (pipeline === current.current) report(pipeline, startedAt, trackSid);
    };
    changes.run(change).catch(fail);
  }, [options, trackSid, changes]);

  // Gain skips the queue. With no pipeline attached the call does nothing; a later pipeline gets
  // the getter for the stored gain.
  useEffect(() => micGainStore.listen((percent) => current.current?.setGain(percent)), []);
}
