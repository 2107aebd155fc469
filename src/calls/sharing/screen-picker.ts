/*
 * Turns a choice in the picker into one answer for the desktop host and, where wanted, into a
 * capture of one program's sound. The answer goes first, and only the call that gives it may start
 * the capture. A game's window is looked up through the host as well, and a failure there counts
 * as not found.
 */
import type { ScreenPickerSelection } from "@/lib/desktop-channels";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { startAppAudioCapture, windowHandleFromSourceId } from "./app-audio";
import { answerScreenPicker, cancelScreenPicker, screenPickerSourcesStore } from "./screen-sources";

export const SCREEN_PICKER_TABS = ["window", "screen", "audio-only"] as const;
export type ScreenPickerTab = (typeof SCREEN_PICKER_TABS)[number];
export type ScreenAudioMode = ScreenPickerSelection["audioMode"];

/** Shares the source, or only what its program plays. */
export function shareSource(sourceId: string, tab: ScreenPickerTab, audio: ScreenAudioMode): void {
  // Read before the answer, which sets the store to null and would leave the title empty.
  const title = screenPickerSourcesStore.get()?.find(({ id }) => id === sourceId)?.name ?? "";
  const isForPicture = tab !== "audio-only";
  const isFirst = isForPicture
    ? answerScreenPicker({ sourceId, audioMode: audio, kind: tab })
    : cancelScreenPicker();
  const hasOwnSound = !isForPicture || (tab === "window" && audio === "app");
  const handle = windowHandleFromSourceId(sourceId);
  // A second press gets false from the answer, so it can't start a second capture.
  if (!isFirst || !hasOwnSound || handle === undefined) return;
  void startAppAudioCapture(handle, title, { isForPicture });
}

export type FoundGame =
  | { readonly found: false }
  | { readonly found: true; readonly hwnd: number | undefined; readonly title: string };

/** Has the host answer the next request for a screen with the game's window, without asking. */
export async function findGameSource(name: string): Promise<FoundGame> {
  try {
    const game = await invokeDesktop("stream-game-source", name);
    if (!game?.found || !game.sourceId) return { found: false };
    return { found: true, hwnd: windowHandleFromSourceId(game.sourceId), title: game.name };
  } catch {
    return { found: false };
  }
}
