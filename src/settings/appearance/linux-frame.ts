import { isLinuxDesktop } from "@/lib/desktop";
import { isRecord } from "@/lib/is-record";
import { ValueStore } from "@/lib/store/value-store";
import { invokeDesktop } from "@/telemetry/invoke-desktop";

/** The window has the title bar of the system; null until the host has said so. */
export const linuxNativeFrameStore = new ValueStore<boolean | null>(null);

export async function loadLinuxFramePref(): Promise<void> {
  if (!isLinuxDesktop) return;
  try {
    const prefs = await invokeDesktop("get_window_frame_prefs");
    linuxNativeFrameStore.set(!isRecord(prefs) || prefs.linuxNativeFrame !== false);
  } catch {
    // The switch stays off limits; the host has reported the failure.
  }
}

/** The host opens the window anew, and the page begins again in it. */
export async function setLinuxNativeFrame(linuxNativeFrame: boolean): Promise<void> {
  linuxNativeFrameStore.set(linuxNativeFrame);
  try {
    await invokeDesktop("set_window_frame_prefs", { linuxNativeFrame });
  } catch {
    // The window stays as it is, and the switch says so. The host has reported the failure.
    linuxNativeFrameStore.set(!linuxNativeFrame);
  }
}
