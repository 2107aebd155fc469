import type { DesktopBridge } from "../../src/lib/desktop";
import type { ScreenPickerSelection, ScreenSource } from "../../src/lib/desktop-channels";

/**
 * As much of the desktop host as sharing needs; runs before the page's own code. Each window shows a
 * colour of its own and plays a tone of a hundred hertz for each digit of its number.
 */
export function installSharingHost(): void {
  const sources: ScreenSource[] = ["Map", "Player"].map((name, index) => ({
    id: `window:${4 + 4 * index}:0`,
    name,
    thumbnail: "data:,",
    kind: "window",
  }));
  const listeners = new Map<string, (data: never) => void>();
  const tell = (channel: string, data: unknown) => listeners.get(channel)?.(data as never);
  const [rate, channels] = [48_000, 2];
  /** The sound of a window is in the call by then. */
  const pictureMs = 1000;
  let tone: ReturnType<typeof setInterval> | undefined;
  let answer: (selection: ScreenPickerSelection) => void = () => {};

  const play = (hertz: number) => {
    let frame = 0;
    const startedAt = performance.now();
    tone = setInterval(() => {
      // As much as time has passed, however late the timer comes.
      const due = Math.floor(((performance.now() - startedAt) / 1000) * rate);
      const block = new Float32Array((due - frame) * channels);
      for (let index = 0; index < block.length; index++) {
        const seconds = (frame + Math.floor(index / channels)) / rate;
        block[index] = 0.5 * Math.sin(2 * Math.PI * hertz * seconds);
      }
      frame = due;
      tell("app-audio-frame", block);
    }, 10);
  };
  const picture = (id: string) => {
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [1280, 720];
    const pen = canvas.getContext("2d") as CanvasRenderingContext2D;
    let count = 0;
    setInterval(() => {
      pen.fillStyle = id === sources[0]?.id ? "#f00" : "#00f";
      pen.fillRect(0, 0, 1280, 720);
      pen.fillStyle = "#fff";
      pen.fillRect((count++ * 10) % 1280, 0, 10, 20);
    }, 50);
    return canvas.captureStream(20);
  };

  const host: DesktopBridge = {
    isDesktop: true,
    platform: "win32",
    frameless: false,
    async invoke(channel, data) {
      if (channel === "is-app-audio-supported") return true;
      if (channel === "get-window-app-info") return { pid: 1, icon: "" };
      if (channel !== "start-app-audio" && channel !== "stop-app-audio") return undefined;
      clearInterval(tone);
      if (channel === "stop-app-audio") return undefined;
      play((data as { candidate: number }).candidate * 100);
      return { sampleRate: rate, channels };
    },
    send(channel, data) {
      if (channel === "screen-picker-selected") answer(data as ScreenPickerSelection);
    },
    on(channel, callback) {
      listeners.set(channel, callback);
      return () => listeners.delete(channel);
    },
  };
  globalThis.desktopBridge = host;
  navigator.mediaDevices.getDisplayMedia = () =>
    new Promise((resolve, reject) => {
      answer = ({ sourceId }) =>
        sourceId
          ? setTimeout(() => resolve(picture(sourceId)), pictureMs)
          : reject(new DOMException("", "NotAllowedError"));
      tell("show-screen-picker", sources);
    });
}
