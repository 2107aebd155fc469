/*
 * Holds what the page knows of the app's updates and passes it between host and screens. States
 * from the host go through `receiveUpdateState`, which stores them and offers a restart when a
 * version is ready; checks and installs go the other way as commands. An install leaves its
 * version and notes in storage, where `checkVersionChangeOnce` picks them up when the app runs
 * again.
 */
import { toast } from "sonner";
import { translate } from "@/i18n/i18n";
import { appVersion } from "@/lib/app-config";
import { hasDesktopBridge } from "@/lib/desktop";
import { type UpdateState, updatePhases } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { deviceTexts } from "@/lib/store/kept-texts";
import { ValueStore } from "@/lib/store/value-store";
import { invokeDesktop } from "@/telemetry/invoke-desktop";

/*
 * idle → checking → downloading → downloaded → installing; any of the last four may end in error.
 * The host moves on by itself; the page only asks it to check and to install.
 */
export type ReleaseNotes = { readonly version: string; readonly notes: string };

export const updaterState = new ValueStore<UpdateState>({ phase: "idle" });
export const updateInstallPromptOpen = new ValueStore(false);
export const releaseNotesDialog = new ValueStore<ReleaseNotes | null>(null);

/**
 * Restarts nothing yet: it opens the prompt, and `installUpdate` is a step of its own.
 */
export const requestUpdateRestart = (): void => updateInstallPromptOpen.set(true);
export const closeUpdateInstallPrompt = (): void => updateInstallPromptOpen.set(false);
export const openReleaseNotes = (version: string, notes: string): void =>
  releaseNotesDialog.set({ version, notes });
export const closeReleaseNotes = (): void => releaseNotesDialog.set(null);

/**
 * A check that knows of no version yet stays out of sight, while an error with a version still
 * shows.
 */
export const isUpdateStripVisible = ({ version, phase }: UpdateState): boolean =>
  !!version && phase !== "idle";

/**
 * Versions that had their toast during the life of this page; a reload forgets them.
 */
const announced = new Set<string>();

export function receiveUpdateState(state: UpdateState): void {
  // Has to be read before the new state is set, or the step into "downloaded" couldn't be told
  // from a repeat.
  const before = updaterState.get();
  updaterState.set(state);
  const { phase, version } = state;
  if (phase !== "downloaded" || before.phase === "downloaded") return;
  // The phase alone isn't enough. When 2.0 goes from downloaded to checking and back to
  // downloaded, it passes the test above, and only this set prevents a second toast.
  if (!version || announced.has(version)) return;
  announced.add(version);
  toast(translate("ulmera.app.update.readyToast.title", { version }), {
    description: translate("ulmera.app.update.readyToast.description"),
    duration: 20_000,
    action: { label: translate("ulmera.app.update.restart"), onClick: requestUpdateRestart },
  });
}

export function checkForUpdates(): void {
  if (!hasDesktopBridge) return;
  // The version and notes of the last state stay, so a strip that shows an update doesn't vanish
  // while the host checks again.
  updaterState.set({ ...updaterState.get(), phase: "checking" });
  invokeDesktop("check_for_updates_native").catch(() => {});
}

const pendingKey = "ulmera:update:pending";
const lastRunKey = "ulmera:app-version:last-run";

/** The host installs what it has, and starts the app anew. */
export function installUpdate(): void {
  if (!hasDesktopBridge) return;
  const { version, releaseNotes: notes = "" } = updaterState.get();
  // Written before the host is asked, because the restart ends this page. Without a version there
  // would be nothing to compare at the next start.
  if (version) deviceTexts.write(pendingKey, JSON.stringify({ version, notes }));
  invokeDesktop("install_update_native").catch(() => {});
}

export function showUpdatedToast(version: string, notes: string): void {
  const label = translate("ulmera.app.update.install.whatsNew");
  toast.success(translate("ulmera.app.update.updatedToast", { version }), {
    duration: 10_000,
    action: notes ? { label, onClick: () => openReleaseNotes(version, notes) } : undefined,
  });
}

let isVersionChecked = false;

/** Tells once that another version runs than the last time. */
export function checkVersionChangeOnce(): void {
  if (isVersionChecked || !hasDesktopBridge) return;
  isVersionChecked = true;
  try {
    const last = localStorage.getItem(lastRunKey);
    // The old value is read first, then replaced, so the next start compares with this version
    // whatever happens below.
    localStorage.setItem(lastRunKey, appVersion);
    const pending: unknown = JSON.parse(localStorage.getItem(pendingKey) ?? "null");
    // Removed before the returns below: a note left by an install that changed nothing is used up
    // too, and can't turn up at a later start.
    localStorage.removeItem(pendingKey);
    // Null means that no earlier run is known, and a first start is no update.
    if (last === null || last === appVersion) return;
    // The notes count only for the version they were written for. If 2.0 was pending but 2.1 runs,
    // the toast names 2.1 and offers no notes.
    const isThisOne = isRecord(pending) && pending.version === appVersion;
    showUpdatedToast(
      appVersion,
      isThisOne && typeof pending.notes === "string" ? pending.notes : "",
    );
  } catch {
    // What can't be read says nothing.
  }
}

const isUpdateState = (value: unknown): value is UpdateState =>
  isRecord(value) && updatePhases.some((phase) => phase === value.phase);

/** Follows the host's updater for the life of the page. */
export function followUpdater(): void {
  const { desktopBridge } = globalThis;
  if (!desktopBridge) return;
  // Serves both pushed states and the answer to the question below. What has no known phase is
  // dropped, and the store keeps its state.
  const receive = (state: unknown) => {
    if (isUpdateState(state)) receiveUpdateState(state);
  };
  desktopBridge.on("updateState", receive);
  // Asked after subscribing: in the other order, a change between answer and subscription would be
  // missed.
  invokeDesktop("get_update_state").then(receive, () => {});
}
