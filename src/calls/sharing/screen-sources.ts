import { usesSystemScreenPicker } from "@/lib/desktop";
import type { ScreenPickerSelection, ScreenSource } from "@/lib/desktop-channels";
import { type Unsubscribe, ValueStore } from "@/lib/store/value-store";
import { mediaRoomStore } from "@/media/media-room";

/** What the desktop host offers to share; null while it waits for no choice. */
export const screenPickerSourcesStore = new ValueStore<readonly ScreenSource[] | null>(null);

/** The host sends them anew while it waits. Elsewhere the browser or the system asks the user. */
export function listenForSources(): Unsubscribe {
  const { desktopBridge } = globalThis;
  if (usesSystemScreenPicker || !desktopBridge) return () => {};
  const stops = [
    desktopBridge.on("show-screen-picker", (sources) => {
      if (Array.isArray(sources)) screenPickerSourcesStore.set(sources);
    }),
    // Whoever is out of the call has nobody to show anything.
    mediaRoomStore.listen((room) => {
      if (!room) cancelScreenPicker();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** Each request of the host gets one answer. False for whoever comes second: it's closed by then. */
export function answerScreenPicker(answer: ScreenPickerSelection): boolean {
  if (!screenPickerSourcesStore.get()) return false;
  screenPickerSourcesStore.set(null);
  globalThis.desktopBridge?.send("screen-picker-selected", answer);
  return true;
}

export const cancelScreenPicker = (): boolean =>
  answerScreenPicker({ sourceId: null, audioMode: "none" });
