import { pageLog } from "@/telemetry/page-log";
import type { AudioProcessor, AudioProcessorOptions } from "./media-room";
import type { FilterQuality } from "./microphone-settings";
import { loadNoiseFilter, NOISE_FILTER_RUNTIME, type NoiseFilter } from "./noise-filter";

export type MicPipelineOptions = {
  /** Noise is taken out. */
  readonly enabled: boolean;
  readonly quality: FilterQuality;
  /** Others' voices are taken out, too. */
  readonly bvc: boolean;
};

const log = (level: "info" | "warn" | "error", message: string, fields?: object) =>
  pageLog("web", level, `[mic] ${message}`, fields);

const channelsOf = (track: MediaStreamTrack | undefined): number =>
  track?.getSettings().channelCount ?? 0;

const milliseconds = (seconds: number | undefined): number => (seconds ?? 0) * 1000;

/** Between the microphone and the room: first the noise filter, then how loud the user wants to be. */
export class MicPipeline implements AudioProcessor {
  readonly name = "ulmera-mic-pipeline";
  processedTrack: MediaStreamTrack | undefined;
  /** Absent when it is off, can't run here, or has failed. */
  krisp: NoiseFilter | undefined;
  /** The room hands it over once, not again with another microphone. */
  ctx: AudioContext | undefined;
  source: MediaStreamAudioSourceNode | undefined;
  gainNode: GainNode | undefined;
  destination: MediaStreamAudioDestinationNode | undefined;

  #input: AudioProcessorOptions | undefined;

  constructor(
    public options: MicPipelineOptions,
    private readonly gainPercent: () => number,
  ) {}

  async init(options: AudioProcessorOptions): Promise<void> {
    const ctx = options.audioContext ?? this.ctx;
    if (!ctx) return log("error", "no AudioContext available for processor init");
    this.ctx = ctx;
    const { enabled, quality, bvc } = this.options;
    log("info", "processor init", {
      krisp: enabled,
      quality,
      bvc,
      hasAudioContext: Boolean(options.audioContext),
      reusedAudioContext: !options.audioContext,
      inputDeviceId: options.track.getSettings().deviceId,
    });
    this.#input = { track: options.track, audioContext: ctx };
    this.krisp = await this.#createFilter(this.#input);

    this.gainNode = ctx.createGain();
    this.gainNode.gain.value = this.gainPercent() / 100;
    this.destination = ctx.createMediaStreamDestination();
    this.gainNode.connect(this.destination);
    this.#connect(ctx, options.track);
    this.processedTrack = this.destination.stream.getAudioTracks()[0];
    log("info", "processor graph built", {
      krispActive: this.krisp !== undefined,
      gain: this.gainNode.gain.value,
      processedDeviceId: this.processedTrack?.getSettings().deviceId,
      processedChannels: channelsOf(this.processedTrack),
    });
  }

  /**
   * Filters in another way from now on. The old one is heard until the new one can be: without either
   * somebody who has turned the microphone down to nothing would be heard.
   */
  async change(options: MicPipelineOptions): Promise<void> {
    this.options = options;
    const { ctx, gainNode, source, krisp } = this;
    const input = this.#input;
    if (!ctx || !gainNode || !input) return;
    const next = await this.#createFilter(input);
    if (this.gainNode !== gainNode) {
      // Another microphone came meanwhile, and has a filter of its own already.
      await release(next);
      return;
    }
    this.krisp = next;
    this.#connect(ctx, input.track);
    source?.disconnect();
    await release(krisp);
  }

  async restart(options: AudioProcessorOptions): Promise<void> {
    this.teardownGraph();
    await this.#releaseFilter();
    await this.init(options);
  }

  diagnostics() {
    const { ctx } = this;
    return {
      krispRequested: this.options.enabled,
      krispActive: this.krisp !== undefined,
      krispQuality: this.options.quality,
      krispBvc: this.options.bvc,
      gainPercent: this.gainPercent(),
      ctxState: ctx?.state ?? "none",
      ctxSampleRate: ctx?.sampleRate ?? 0,
      ctxBaseLatencyMs: milliseconds(ctx?.baseLatency),
      ctxOutputLatencyMs: milliseconds(ctx?.outputLatency),
      processedChannels: channelsOf(this.processedTrack),
    };
  }

  setGain(percent: number): void {
    if (this.ctx) this.gainNode?.gain.setValueAtTime(percent / 100, this.ctx.currentTime);
  }

  async destroy(): Promise<void> {
    this.teardownGraph();
    await this.#releaseFilter();
  }

  teardownGraph(): void {
    for (const node of [this.source, this.gainNode, this.destination]) node?.disconnect();
    this.source = this.gainNode = this.destination = undefined;
    this.processedTrack = undefined;
  }

  #connect(ctx: AudioContext, microphone: MediaStreamTrack): void {
    const input = this.krisp?.processedTrack ?? microphone;
    this.source = ctx.createMediaStreamSource(new MediaStream([input]));
    if (this.gainNode) this.source.connect(this.gainNode);
  }

  /** Without a filter the microphone is heard as it is. */
  async #createFilter(options: AudioProcessorOptions): Promise<NoiseFilter | undefined> {
    if (!this.options.enabled || !NOISE_FILTER_RUNTIME) return;
    let filter: NoiseFilter | undefined;
    try {
      const { createNoiseFilter, isNoiseFilterSupported } = await loadNoiseFilter();
      if (!isNoiseFilterSupported()) {
        log("warn", "krisp unsupported on this runtime");
        return;
      }
      filter = createNoiseFilter();
      await filter.init(options);
      await filter.setEnabled(true);
      return filter;
    } catch (error) {
      const { name, message, constraint } = error as Partial<OverconstrainedError>;
      log("error", "krisp init failed, continuing gain-only", { name, message, constraint });
      await release(filter);
    }
  }

  async #releaseFilter(): Promise<void> {
    const filter = this.krisp;
    this.krisp = undefined;
    await release(filter);
  }
}

/** One that fails had nothing left to release. */
const release = async (filter: NoiseFilter | undefined) => filter?.destroy().catch(() => {});
