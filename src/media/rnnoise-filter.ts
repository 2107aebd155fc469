/*
 * Runs a microphone track through an RNNoise worklet and offers the outcome as a track of its own.
 * `init` builds a source, the filter and an output, and `#connect` decides whether the source
 * feeds the filter or goes straight to the output. The output stays the same either way, so
 * `setEnabled` can switch while `processedTrack` is in use. `#release` takes the nodes apart and
 * is run before every new `init`.
 */
import { loadRnnoise, RnnoiseWorkletNode } from "@sapphi-red/web-noise-suppressor";
import plainUrl from "@sapphi-red/web-noise-suppressor/rnnoise.wasm?url&no-inline";
import simdUrl from "@sapphi-red/web-noise-suppressor/rnnoise_simd.wasm?url&no-inline";
import workletUrl from "@sapphi-red/web-noise-suppressor/rnnoiseWorklet.js?url&no-inline";
import { once } from "@/lib/once";
import type { AudioProcessorOptions } from "./media-room";
import type { NoiseFilter } from "./noise-filter";

/** What the network has learnt to hear. At any other rate it leaves most of the noise. */
const trainedRate = 48_000;

/** The room's own context, or one beside it that runs whenever that one does. */
function contextAtTrainedRate(ofRoom: AudioContext): { context: AudioContext; close: () => void } {
  // The room's context belongs to the room, so closing is left empty here.
  if (ofRoom.sampleRate === trainedRate) return { context: ofRoom, close: () => {} };
  const context = new AudioContext({ sampleRate: trainedRate });
  // After a reload the browser lets neither run until somebody presses something.
  const follow = () => {
    if (ofRoom.state === "running") context.resume().catch(() => {});
  };
  ofRoom.addEventListener("statechange", follow);
  // The room may be running already, and then no "statechange" would come to start this one.
  follow();
  const close = () => {
    ofRoom.removeEventListener("statechange", follow);
    context.close().catch(() => {});
  };
  return { context, close };
}

const loadBinary = once(() => loadRnnoise({ url: plainUrl, simdUrl }));

export const isNoiseFilterSupported = (): boolean => typeof AudioWorkletNode !== "undefined";

/** A network trained on speech, in the thread that plays the sound. */
class RnnoiseFilter implements NoiseFilter {
  readonly name = "ulmera-noise-filter";
  processedTrack: MediaStreamTrack | undefined;
  /**
   * Kept apart from the nodes, so a restart comes back as it was switched before.
   */
  #isEnabled = false;
  #nodes: {
    readonly source: MediaStreamAudioSourceNode;
    readonly filter: RnnoiseWorkletNode;
    readonly output: MediaStreamAudioDestinationNode;
    readonly close: () => void;
  } | null = null;

  async init({ track, audioContext }: AudioProcessorOptions): Promise<void> {
    if (!audioContext) throw new Error("a noise filter needs an audio context");
    this.#release();
    const { context, close } = contextAtTrainedRate(audioContext);
    try {
      // The worklet node can only be constructed once its module is registered in this context,
      // and it takes the binary at construction.
      const [wasmBinary] = await Promise.all([
        loadBinary(),
        context.audioWorklet.addModule(workletUrl),
      ]);
      const source = context.createMediaStreamSource(new MediaStream([track]));
      const filter = new RnnoiseWorkletNode(context, { maxChannels: 2, wasmBinary });
      const output = context.createMediaStreamDestination();
      filter.connect(output);
      this.#nodes = { source, filter, output, close };
    } catch (error) {
      // `#nodes` isn't set yet, so `#release` couldn't reach this context any more.
      close();
      throw error;
    }
    const { output } = this.#nodes;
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
    // Switching before `init` is only remembered; `init` connects accordingly at its end.
    if (!this.#nodes) return;
    const { source, filter, output } = this.#nodes;
    // Without this the old path would stay, and filtered and unfiltered sound would be mixed in
    // the output.
    source.disconnect();
    source.connect(this.#isEnabled ? filter : output);
  }

  #release(): void {
    this.#nodes?.source.disconnect();
    this.#nodes?.filter.disconnect();
    this.#nodes?.filter.destroy();
    this.#nodes?.close();
    this.#nodes = null;
    this.processedTrack = undefined;
  }
}

export const createNoiseFilter = (): NoiseFilter => new RnnoiseFilter();
