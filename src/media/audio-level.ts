import type { Observer } from "@/lib/store/observers";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";

const intervalMs = 50;
const bandCount = 5;
/** Makes a tone as loud as can be a level of 1: the window that cuts a piece of sound takes from it. */
const toneGain = 3.6;

let context: AudioContext | undefined;

/** One context measures everything. Until somebody presses something, browsers may let it sleep. */
function measuringContext(): AudioContext {
  if (!context || context.state === "closed") context = new AudioContext();
  if (context.state === "suspended") context.resume().catch(() => {});
  return context;
}

/**
 * How loud the loudest band of a piece of sound is to the ear, from 0 to 1: a voice reaches a third.
 * `spectrum` is in decibels.
 */
export function loudestBand(spectrum: Float32Array): number {
  const width = Math.ceil(spectrum.length / bandCount);
  let loudest = 0;
  for (let start = 0; start < spectrum.length; start += width) {
    let power = 0;
    for (const decibels of spectrum.subarray(start, start + width)) power += 10 ** (decibels / 10);
    loudest = Math.max(loudest, power);
  }
  return Math.min(1, Math.sqrt(Math.sqrt(loudest) * toneGain));
}

/** How loud a track is, measured while somebody looks; 0 otherwise. */
export class AudioLevel extends ValueStore<number> {
  readonly #track: () => MediaStreamTrack | undefined;
  #timer: ReturnType<typeof setInterval> | undefined;
  #measured: MediaStreamTrack | undefined;
  #source: MediaStreamAudioSourceNode | undefined;
  #analyser: AnalyserNode | undefined;
  #spectrum = new Float32Array();

  /** The track may become another one, as after a change of the device. */
  constructor(track: () => MediaStreamTrack | undefined) {
    super(0);
    this.#track = track;
  }

  override listen(listener: (level: number) => void): Unsubscribe {
    this.#start();
    return super.listen(listener);
  }

  override watch(observer: Observer): void {
    this.#start();
    super.watch(observer);
  }

  #start(): void {
    this.#timer ??= setInterval(() => this.#measure(), intervalMs);
  }

  #measure(): void {
    const track = this.isObserved ? this.#track() : undefined;
    if (track !== this.#measured) this.#follow(track);
    if (!this.isObserved) {
      clearInterval(this.#timer);
      this.#timer = undefined;
    }
    this.#analyser?.getFloatFrequencyData(this.#spectrum);
    this.set(this.#analyser ? loudestBand(this.#spectrum) : 0);
  }

  #follow(track: MediaStreamTrack | undefined): void {
    this.#source?.disconnect();
    this.#source = this.#analyser = undefined;
    this.#measured = track;
    if (track?.kind !== "audio") return;
    const context = measuringContext();
    this.#analyser = new AnalyserNode(context, { fftSize: 1024, smoothingTimeConstant: 0 });
    this.#spectrum = new Float32Array(this.#analyser.frequencyBinCount);
    this.#source = context.createMediaStreamSource(new MediaStream([track]));
    this.#source.connect(this.#analyser);
  }
}
