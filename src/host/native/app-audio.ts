/*
 * Captures the sound of one program through a native addon and passes it to the pages. `AppAudio`
 * creates the addon's objects on first use and keeps them, so starting and stopping reach the same
 * capturer. Where the addon is missing, the answers are false, null or empty instead of errors.
 * `offerAppAudio` puts this on the host's channels.
 */
import type { AudioStreamFormat } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import type { Host } from "../context";
import { handleIpc, tellPages } from "../messages";
import type { AudioCapturer, NativeLoader, Platform } from "./module";

/** The sound of one program, where the addon can hear it. */
export class AppAudio {
  readonly #loader: NativeLoader;
  #capturer: AudioCapturer | null = null;
  #platform: Platform | null = null;

  constructor(loader: NativeLoader) {
    this.#loader = loader;
  }

  isAppAudioSupported(): boolean {
    return this.#getCapturer()?.isSupported() ?? false;
  }

  /**
   * Null means that nothing was started: no support, no numeric `candidate`, or a start that
   * threw. The payload comes from a page, so anything but a record is read as an empty one.
   */
  startAppAudio(
    payload: unknown,
    onFrame: (samples: Float32Array) => void,
  ): AudioStreamFormat | null {
    const { candidate, name } = isRecord(payload) ? payload : {};
    if (!this.isAppAudioSupported() || typeof candidate !== "number") return null;
    try {
      const title = typeof name === "string" ? name : "";
      return this.#getCapturer()?.start(candidate, title, onFrame) ?? null;
    } catch (error) {
      console.warn(`[native/audio-capturer] start failed: ${error}`);
      return null;
    }
  }

  stopAppAudio(): void {
    try {
      // Reads the field and not the getter, so a stop before any use neither loads the addon nor
      // creates a capturer.
      this.#capturer?.stop();
    } catch (error) {
      console.warn(`[native/audio-capturer] stop failed: ${error}`);
    }
  }

  /** Whose window that is, and what the program looks like. */
  describeWindow(hwnd: number, title: string): { pid: number | null; icon: string } {
    const platform = this.#getPlatform();
    const pid = platform?.resolveWindowPid(hwnd, title) ?? null;
    // Compared with null, since a pid of 0 would also be falsy.
    if (!platform || pid === null) return { pid: null, icon: "" };
    const process = platform.enumerateProcesses().find((one) => one.pid === pid);
    // The process may be missing from the list; the pid is still given, with an empty icon.
    return { pid, icon: process ? platform.extractIconBase64(process) : "" };
  }

  #getCapturer(): AudioCapturer | null {
    const Capturer = this.#loader.loadNativeModule()?.AudioCapturer;
    // Without the addon the field stays null, and the next call asks the loader again.
    if (!this.#capturer && Capturer) this.#capturer = new Capturer();
    return this.#capturer;
  }

  #getPlatform(): Platform | null {
    const Native = this.#loader.loadNativeModule()?.Platform;
    if (!this.#platform && Native) this.#platform = new Native();
    return this.#platform;
  }
}

export function offerAppAudio(host: Host, audio: AppAudio): void {
  const { log } = host;
  handleIpc(host, "is-app-audio-supported", () => audio.isAppAudioSupported());
  handleIpc(host, "start-app-audio", (payload) => {
    // Samples go to the pages of all open windows, not just to the one that asked.
    const format = audio.startAppAudio(payload, (samples) =>
      tellPages(host, "app-audio-frame", samples),
    );
    log("runtime", "info", `start-app-audio: start() => ${JSON.stringify(format)}`);
    return format;
  });
  handleIpc(host, "stop-app-audio", () => {
    log("runtime", "info", "stop-app-audio called");
    audio.stopAppAudio();
  });
  handleIpc(host, "get-window-app-info", (data) => {
    if (!isRecord(data)) throw new Error("get-window-app-info needs a window");
    const { hwnd, title } = data;
    // A handle that is no number, such as "abc", gives NaN and so becomes 0.
    return audio.describeWindow(Number(hwnd) || 0, typeof title === "string" ? title : "");
  });
}
