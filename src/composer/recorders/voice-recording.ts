import { startMicLevelMeter } from "@/media/mic-level-meter";
import { resampleLevels, VOICE_WAVEFORM_SAMPLES } from "@/text/waveform";
import { pickVoiceMime, stopTracks, wholeSeconds, withoutParameters } from "./recording-types";
import { seekable } from "./seekable";

const maxLevel = 31;
const clockTickMs = 100;

/** What was recorded and isn't sent yet. */
export type VoiceDraft = {
  /** Plays the file; whoever drops the draft revokes it. */
  url: string;
  file: File;
  /** 63 levels from 0 to 31. */
  waveform: readonly number[];
  durationSeconds: number;
};

type Events = {
  /** The microphone runs. */
  onStart: () => void;
  onClock: (ms: number) => void;
  /** How loud it is, from 0 to 1. */
  onLevel: (level: number) => void;
  /** Comes once and last; null when nothing was recorded or the recording was cancelled. */
  onEnd: (draft: VoiceDraft | null) => void;
};

/**
 * One voice message from the microphone.
 *
 * opening → recording   the microphone answered
 * opening → ended       `stop` or `cancel` came first, or there is no microphone
 * recording → ended     `stop`, `cancel`, or the microphone was taken away
 *
 * Whatever way it ends, the microphone is released.
 */
export class VoiceRecording {
  #isEnded = false;
  #isCancelled = false;
  #recorder: MediaRecorder | undefined;
  readonly #release: (() => void)[] = [];

  constructor(private readonly events: Events) {
    // A refused or absent microphone: the button simply doesn't begin to record.
    this.#open().catch(() => this.#end(null));
  }

  /** Ends with what was recorded so far. */
  stop(): void {
    if (this.#recorder?.state === "recording") this.#recorder.stop();
    else if (!this.#recorder) this.#end(null);
  }

  cancel(): void {
    this.#isCancelled = true;
    this.stop();
  }

  async #open(): Promise<void> {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    this.#release.push(() => stopTracks(stream));
    if (this.#isEnded) {
      this.#releaseAll();
      return;
    }
    const startedAt = Date.now();
    const mimeType = pickVoiceMime();
    const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
    const chunks: Blob[] = [];
    const levels: number[] = [];
    this.#release.push(
      startMicLevelMeter(stream, (level) => {
        levels.push(Math.round(level * maxLevel));
        this.events.onLevel(level);
      }),
    );
    const clock = setInterval(() => this.events.onClock(Date.now() - startedAt), clockTickMs);
    this.#release.push(() => clearInterval(clock));
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) chunks.push(data);
    };
    recorder.onstop = async () => {
      const type = withoutParameters(recorder.mimeType || "audio/webm");
      const durationSeconds = wholeSeconds(Date.now() - startedAt);
      const file = new File([await seekable(new Blob(chunks))], `voice-${startedAt}.webm`, {
        type,
      });
      if (this.#isCancelled || file.size === 0) {
        this.#end(null);
        return;
      }
      this.#end({
        url: URL.createObjectURL(file),
        file,
        waveform: resampleLevels(levels, VOICE_WAVEFORM_SAMPLES),
        durationSeconds,
      });
    };
    recorder.start();
    this.#recorder = recorder;
    this.events.onStart();
  }

  #releaseAll(): void {
    for (const release of this.#release.splice(0)) release();
  }

  #end(draft: VoiceDraft | null): void {
    if (this.#isEnded) return;
    this.#isEnded = true;
    this.#releaseAll();
    this.events.onEnd(draft);
  }
}
