/*
 * Takes noise out of a microphone track by leading it through an audio worklet. Initialising loads
 * the code, builds a source, a filter and an output, and offers the output's track as the
 * processed one. Switching only changes the way between source and output, so that track stays the
 * same.
 */
import { loadRnnoise, RnnoiseWorkletNode } from "@sapphi-red/web-noise-suppressor";
import plainUrl from "@sapphi-red/web-noise-suppressor/rnnoise.wasm?url&no-inline";
import simdUrl from "@sapphi-red/web-noise-suppressor/rnnoise_simd.wasm?url&no-inline";
import workletUrl from "@sapphi-red/web-noise-suppressor/rnnoiseWorklet.js?url&no-inline";
import { once } from "@/lib/once";
import type { AudioProcessorOptions } from "./media-room";
import type { NoiseFilter } from "./noise-filter";

/**
 * The binary is fetched once and shared by all filters; the worklet module is added to the audio
 * context at each init.
 */
const loadBinary = once(() => loadRnnoise({ url: plainUrl, simdUrl }));

export const isNoiseFilterSupported = (): boolean => typeof AudioWorkletNode !== "undefined";

/** A network trained on speech, in the thread that plays the sound. */
class RnnoiseFilter implements NoiseFilter {
  readonly name = "ulmera-noise-filter";
  processedTrack: MediaStreamTrack | undefined;
  /**
   * Outlives a restart. Set before init, it takes effect once the nodes exist.
   */
  #isEnabled = false;
  #nodes: {
    readonly source: MediaStreamAudioSourceNode;
    readonly filter: RnnoiseWorkletNode;
    readonly output: MediaStreamAudioDestinationNode;
  } | null = null;

  async init({ track, audioContext }: AudioProcessorOptions): Promise<void> {
    if (!audioContext) throw new Error("a noise filter needs an audio context");
    const [wasmBinary] = await Promise.all([
      loadBinary(),
      audioContext.audioWorklet.addModule(workletUrl),
    ]);
    // Comes after the loading, so a failed load leaves the earlier nodes at work.
    this.#release();
    const source = audioContext.createMediaStreamSource(new MediaStream([track]));
    const filter = new RnnoiseWorkletNode(audioContext, { maxChannels: 2, wasmBinary });
    const output = audioContext.createMediaStreamDestination();
    filter.connect(output);
    this.#nodes = { source, filter, output };
    this.processedTrack = output.stream.getAudioTracks()[0];
    this.#connect();
  }

  restart(options: AudioProcessorOptions): Promise<void> {
    return this.init(options);
  }

  async setEnabled(isEnabled: boolean): Promise<void> {
    this.#isEnabled = isEnabled;
    this.#connect();
  }

  async destroy(): Promise<void> {
    this.#release();
  }

  /** Through the filter, or past it. */
  #connect(): void {
    if (!this.#nodes) return;
    const { source, filter, output } = this.#nodes;
    // Without this the old way would stay open beside the new one, and both sounds would mix in
    // the output.
    source.disconnect();
    source.connect(this.#isEnabled ? filter : output);
  }

  /**
   * Does no harm when nothing was built or it is called twice.
   */
  #release(): void {
    this.#nodes?.source.disconnect();
    this.#nodes?.filter.disconnect();
    this.#nodes?.filter.destroy();
    this.#nodes = null;
    this.processedTrack = undefined;
  }
}

export const createNoiseFilter = (): NoiseFilter => new RnnoiseFilter();
