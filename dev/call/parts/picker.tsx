/*
 * Shows the picker for screens and windows in a plain browser. A made-up desktop bridge is
 * installed when the module loads, and the button puts drawn sources into the store that the
 * dialog's sources come from.
 */
import { ScreenPickerDialog } from "@/calls/sharing/ScreenPickerDialog";
import { screenPickerSourcesStore } from "@/calls/sharing/screen-sources";
import type { DesktopBridge } from "@/lib/desktop";
import type { ScreenSource } from "@/lib/desktop-channels";

/** As much of a desktop host as the choice of a screen needs. */
const host: Partial<DesktopBridge> = {
  isDesktop: true,
  platform: "win32",
  // The channel's name is the answer: true for the support of app audio, false for whatever else
  // is asked.
  invoke: async (channel) => channel === "is-app-audio-supported",
  send: () => {},
};
globalThis.desktopBridge = host as DesktopBridge;

const hues = [220, 160, 30, 280, 350, 190, 90];

const source = (name: string, index: number, kind: ScreenSource["kind"]): ScreenSource => {
  // Seven hues for seven windows, so no two windows share one. An index of 7 would begin again at
  // 220.
  const hue = hues[index % hues.length];
  // The colours contain `#`, which would end the data of the address early, so the text is encoded
  // before it becomes a thumbnail.
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 480 270"><rect width="480" height="270" fill="hsl(${hue} 40% 24%)"/><rect x="40" y="40" width="220" height="24" rx="6" fill="hsl(${hue} 60% 70%)"/><rect x="40" y="90" width="400" height="12" rx="6" fill="#fff8"/></svg>`;
  return {
    id: `${kind}:${index + 1}:0`,
    name,
    thumbnail: `data:image/svg+xml,${encodeURIComponent(picture)}`,
    kind,
  };
};

const windows = [
  "Night route, eleven stops",
  "map-hold.ts, lantern",
  "First walk, guide notes",
  "budget-q2.xlsx",
  "Harbour, take four",
  "Tidewater",
  "A window with a name that is far too long to be read as a whole under its picture",
];

const choose = () =>
  screenPickerSourcesStore.set([
    source("Desk", 0, "screen"),
    ...windows.map((name, index) => source(name, index, "window")),
  ]);

/** The choice of a screen or window, as the desktop app shows it. */
export default function Picker() {
  return (
    <>
      <button type="button" onClick={choose}>
        Share
      </button>
      <ScreenPickerDialog />
    </>
  );
}
