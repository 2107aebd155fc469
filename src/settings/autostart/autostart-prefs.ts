import type { AutostartPrefs } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { ValueStore } from "@/lib/store/value-store";
import { invokeDesktop } from "@/telemetry/invoke-desktop";

/** Null until the host has answered. */
export const autostartPrefsStore = new ValueStore<AutostartPrefs | null>(null);

let lastQuestion = 0;

async function ask(
  channel: "get_autostart_prefs" | "set_autostart_prefs",
  wanted?: AutostartPrefs,
): Promise<void> {
  const question = ++lastQuestion;
  const answer = await invokeDesktop(channel, wanted);
  // An older answer would show what the user has changed since.
  if (question !== lastQuestion || !isRecord(answer)) return;
  const { autoStart, startMinimized } = answer;
  autostartPrefsStore.set({ autoStart: !!autoStart, startMinimized: !!startMinimized });
}

export async function loadAutostartPrefs(): Promise<void> {
  try {
    await ask("get_autostart_prefs");
  } catch {
    // The switches keep what is known; the host has reported the failure.
  }
}

/** Shown at once, then as the system has taken it. */
export async function saveAutostartPrefs(wanted: AutostartPrefs): Promise<void> {
  autostartPrefsStore.set(wanted);
  try {
    await ask("set_autostart_prefs", wanted);
  } catch {
    await loadAutostartPrefs();
  }
}
