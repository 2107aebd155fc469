import { pickVideoNoteMime, stopTracks, wholeSeconds, withoutParameters } from "./recording-types";
import { seekable } from "./seekable";

export const VIDEO_NOTE_MAX_S = 60;
export const VIDEO_NOTE_CANVAS_PX = 384;
const framesPerSecond = 30;
const chunkMs = 250;
const clockTickMs = 100;
const camera = { width: { ideal: 640 }, height: { ideal: 640 }, facingMode: "user" };

export type VideoNote = {
  blob: Blob;
  /** Without parameters. */
  mime: string;
  durationSeconds: number;
};

type Events = {
  /** The camera answered: this is what it sees. */
  onStream: (stream: MediaStream) => void;
  onClock: (ms: number) => void;
  onFail: (error: unknown) => void;
  /** It has ended, and nobody has decided yet whether it is sent. */
  onRest: (note: VideoNote) => void;
  /** Comes once and last; null unless the note is to be sent. */
  onEnd: (note: VideoNote | null) => void;
};

/**
 * One round video: the middle of the camera's picture, mirrored as the user sees it.
 *
 * opening → recording   the camera answered
 * opening → failed      there is none, or the user refused it; waits for `stop`
 * opening → ended       `stop` came first: nothing was recorded
 * recording → ended     `stop`, or a minute is over, which sends the note
 * recording → resting   `rest`, or the camera was taken away: the note waits for `stop`
 *
 * `close` ends it from everywhere without a word; camera and microphone are always released.
 */
export class VideoNoteRecording {
  #isEnded = false;
  /** Null until the user has decided. */
  #isWanted: boolean | null = null;
  #note: VideoNote | undefined;
  #recorder: MediaRecorder | undefined;
  readonly #release: (() => void)[] = [];

  constructor(
    /** Plays the camera's stream on the screen. */
    private readonly preview: HTMLVideoElement,
    private readonly events: Events,
  ) {
    this.#open().catch((error: unknown) => {
      this.#releaseAll();
      if (!this.#isEnded) this.events.onFail(error);
    });
  }

  stop(isWanted: boolean): void {
    this.#isWanted = isWanted;
    if (this.#recorder?.state === "recording") this.#recorder.stop();
    else if (!this.#recorder || this.#note) this.#end();
  }

  /** Ends with what was recorded so far. The user decides later whether it is sent. */
  rest(): void {
    if (this.#recorder?.state === "recording") this.#recorder.stop();
    else if (!this.#recorder) this.stop(false);
  }

  close(): void {
    this.#isEnded = true;
    if (this.#recorder?.state === "recording") this.#recorder.stop();
    this.#releaseAll();
  }

  async #open(): Promise<void> {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: camera });
    this.#release.push(() => stopTracks(stream));
    if (this.#isEnded) {
      this.#releaseAll();
      return;
    }
    this.events.onStream(stream);
    const picture = this.#paint().captureStream(framesPerSecond);
    this.#release.push(() => stopTracks(picture));
    for (const track of stream.getAudioTracks()) picture.addTrack(track);
    const mimeType = pickVideoNoteMime();
    const recorder = new MediaRecorder(picture, mimeType ? { mimeType } : {});
    const chunks: Blob[] = [];
    recorder.ondataavailable = ({ data }) => {
      if (data.size > 0) chunks.push(data);
    };
    const startedAt = Date.now();
    recorder.onstop = async () => {
      const mime = withoutParameters(recorder.mimeType || "video/webm");
      const durationSeconds = wholeSeconds(Date.now() - startedAt);
      const blob = await seekable(new Blob(chunks, { type: mime }));
      if (blob.size > 0) this.#note = { blob, mime, durationSeconds };
      if (this.#isWanted !== null || !this.#note) return this.#end();
      this.#releaseAll();
      if (!this.#isEnded) this.events.onRest(this.#note);
    };
    recorder.start(chunkMs);
    this.#recorder = recorder;
    const clock = setInterval(() => {
      const elapsed = Date.now() - startedAt;
      this.events.onClock(elapsed);
      if (elapsed >= VIDEO_NOTE_MAX_S * 1000) this.stop(true);
    }, clockTickMs);
    this.#release.push(() => clearInterval(clock));
  }

  /** A canvas that shows the middle square of the preview, mirrored, frame by frame. */
  #paint(): HTMLCanvasElement {
    const canvas = document.createElement("canvas");
    canvas.width = VIDEO_NOTE_CANVAS_PX;
    canvas.height = VIDEO_NOTE_CANVAS_PX;
    const context = canvas.getContext("2d");
    if (!context) throw new Error("No 2d context");
    context.translate(canvas.width, 0);
    context.scale(-1, 1);
    const { preview } = this;
    let frame = requestAnimationFrame(function paint() {
      frame = requestAnimationFrame(paint);
      const { videoWidth, videoHeight } = preview;
      const side = Math.min(videoWidth, videoHeight);
      if (side === 0) return;
      const [x, y] = [(videoWidth - side) / 2, (videoHeight - side) / 2];
      context.drawImage(preview, x, y, side, side, 0, 0, canvas.width, canvas.height);
    });
    this.#release.push(() => cancelAnimationFrame(frame));
    return canvas;
  }

  #releaseAll(): void {
    for (const release of this.#release.splice(0)) release();
  }

  #end(): void {
    if (this.#isEnded) return;
    this.#isEnded = true;
    this.#releaseAll();
    this.events.onEnd(this.#isWanted && this.#note ? this.#note : null);
  }
}
