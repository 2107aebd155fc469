/*
 * Turns the events of the update library into one state, which pages can ask for and are sent
 * whenever it is set. Requests and timers start a check or an install; the phases of a download
 * come from the library's events. A telemetry operation and a count of received bytes run beside
 * the state. Installing needs a downloaded version and raises two flags on the host, one of which
 * lets the window really close; an error takes both back.
 */
import type { UpdateState } from "@/lib/desktop-channels";
import { hourMs } from "@/lib/durations";
import { isRecord } from "@/lib/is-record";
import { messageOf } from "@/lib/message-of";
import type { DesktopOperation } from "@/telemetry/host/types";
import type { Host } from "../context";
import { handleIpc, tellPages } from "../messages";
import type { ToolkitUpdater, UpdateInfo, UpdateProgress } from "../toolkit/types/updater";

/*
 * idle → checking → downloading → downloaded → installing. Any of them may end in error, which the next
 * check leaves. A new version is installed when the user says so, never by itself at the end.
 */

const firstCheckMs = 5000;
const checkEveryMs = hourMs;
const longestFlushMs = 3000;

/**
 * Callbacks in the order of an install: the first before telemetry is flushed, the second right
 * before the library takes over, the last when an error arrives while the install is under way.
 */
type Installing = {
  /** Lets go of what an installer would find in use. */
  readonly prepare: () => void;
  /** The installer comes now, and ends whatever still runs. */
  readonly handOver: () => void;
  /** It didn't start, and the program lives on. */
  readonly undo: () => void;
};

/**
 * Gives a text or undefined, never an empty string, so a fallback with ?? works on the result. In
 * a list, entries without a text are dropped and the rest are parted by an empty line: the notes
 * "a", "", null and "b" become "a\n\nb".
 */
export function releaseNotesText(notes: unknown): string | undefined {
  if (typeof notes === "string") return notes || undefined;
  if (!Array.isArray(notes)) return undefined;
  const texts = notes.flatMap((one) =>
    isRecord(one) && typeof one.note === "string" && one.note ? one.note : [],
  );
  return texts.join("\n\n") || undefined;
}

class Updater {
  readonly #host: Host;
  readonly #updater: ToolkitUpdater;
  readonly #installing: Installing;
  updateState: UpdateState = { phase: "idle" };
  #operation: DesktopOperation | null = null;
  /**
   * The most bytes reported since the check began; a lower report doesn't take it back.
   */
  #bytes = 0;

  constructor(host: Host, updater: ToolkitUpdater, installing: Installing) {
    this.#host = host;
    this.#updater = updater;
    this.#installing = installing;
    updater.autoDownload = true;
    updater.autoInstallOnAppQuit = false;
    updater.on("checking-for-update", () => this.#onChecking());
    updater.on("update-available", (info) => this.#onAvailable(info));
    updater.on("update-not-available", () => this.#onNone());
    updater.on("download-progress", (progress) => this.#onProgress(progress));
    updater.on("update-downloaded", (info) => this.#onDownloaded(info));
    updater.on("error", (error) => this.#onError(error));
    host.telemetry.state("desktop.updater", () => {
      const { phase, version } = this.updateState;
      return { phase, version, received: this.#bytes };
    });
  }

  /** Somebody asked. */
  async check(): Promise<null> {
    const { log, telemetry } = this.#host;
    log("runtime", "info", "check_for_updates_native called");
    try {
      const answer = await this.#updater.checkForUpdates();
      // No event will follow, and the page waits for an end.
      if (answer === null) this.#setUpdateState({ phase: "idle", upToDate: true });
    } catch (error) {
      telemetry.capture(error, "desktop.update");
      log("runtime", "error", `checkForUpdates failed: ${messageOf(error)}`);
      this.#setUpdateState({ ...this.updateState, phase: "error" });
    }
    return null;
  }

  /** By the clock: what goes wrong is nobody's business. */
  checkByItself(): void {
    const { log, telemetry } = this.#host;
    // Unlike a check that was asked for, a rejection here doesn't touch the state; an error event
    // still would.
    this.#updater.checkForUpdates().catch((error) => {
      telemetry.capture(error, "desktop.update");
      log("runtime", "warn", `Update check failed: ${messageOf(error)}`);
    });
  }

  async install(): Promise<void> {
    const { log, telemetry } = this.#host;
    log("runtime", "info", "install_update_native called");
    // No wait lies between this test and the raising of the flag below, so a second request can't
    // begin another install.
    if (this.#host.installingUpdate) return;
    const { phase } = this.updateState;
    if (phase !== "downloaded") {
      log("runtime", "warn", `install_update_native ignored in phase ${phase}`);
      return;
    }
    this.#host.installingUpdate = true;
    this.#setUpdateState({ ...this.updateState, phase: "installing" });
    this.#installing.prepare();
    // Telemetry gets at most three seconds to send what it holds, then the install goes on without
    // it.
    await Promise.race([
      telemetry.flush(),
      new Promise((resolve) => setTimeout(resolve, longestFlushMs)),
    ]);
    // An error may have ended it meanwhile.
    if (!this.#host.installingUpdate) return;
    this.#installing.handOver();
    // Has to precede the quit: while this is false, the main window hides instead of closing.
    this.#host.isQuitting = true;
    this.#updater.quitAndInstall(true, true);
  }

  #setUpdateState(next: UpdateState): void {
    // Progress sets the state many times within one phase. Pages hear each of them, telemetry just
    // the change of phase.
    if (next.phase !== this.updateState.phase) {
      this.#host.telemetry.event("desktop.updater.state", { phase: next.phase });
    }
    this.updateState = next;
    tellPages(this.#host, "updateState", next);
  }

  #endOperation(error?: unknown, isCancelled = false): void {
    this.#operation?.end(error, isCancelled);
    this.#operation = null;
  }

  #onChecking(): void {
    this.#bytes = 0;
    // An operation still open here belongs to an earlier check, and ends as cancelled before the
    // new one takes its place.
    this.#endOperation(undefined, true);
    this.#operation = this.#host.telemetry.start("desktop.update");
    this.#host.log("runtime", "info", "Checking for updates...");
    const { phase } = this.updateState;
    // In other phases the check runs unseen: a download, or a version that waits to be installed,
    // stays on the page.
    if (phase === "idle" || phase === "error") {
      this.#setUpdateState({ ...this.updateState, phase: "checking" });
    }
  }

  #onAvailable({ version, releaseNotes }: UpdateInfo): void {
    this.#host.log("runtime", "info", `Update available: ${version}`);
    const { phase, version: known } = this.updateState;
    // A check finds again what lies there already.
    if (phase === "downloaded" && known === version) return;
    this.#setUpdateState({
      phase: "downloading",
      version,
      releaseNotes: releaseNotesText(releaseNotes),
      percent: 0,
      upToDate: false,
    });
  }

  #onNone(): void {
    this.#endOperation();
    this.#host.log("runtime", "info", "No update available");
    this.#setUpdateState({ phase: "idle", upToDate: true });
  }

  #onProgress({ transferred, total, percent: exact }: UpdateProgress): void {
    if (transferred > this.#bytes) {
      this.#bytes = transferred;
      this.#operation?.progress({ received: transferred, total });
    }
    const percent = Math.round(exact);
    const { phase, percent: told } = this.updateState;
    // Reports that round to the same percent are dropped: after 10.4, a 10.45 tells the page
    // nothing.
    if (phase === "downloading" && told === percent) return;
    this.#setUpdateState({ ...this.updateState, phase: "downloading", percent });
  }

  #onDownloaded({ version, releaseNotes }: UpdateInfo): void {
    this.#endOperation();
    this.#host.log("runtime", "info", `Update downloaded: ${version}`);
    // Notes that came with the offer are kept; those of this event fill in when there were none.
    this.#setUpdateState({
      ...this.updateState,
      phase: "downloaded",
      version,
      releaseNotes: this.updateState.releaseNotes ?? releaseNotesText(releaseNotes),
      percent: 100,
    });
  }

  #onError(error: Error): void {
    const { log, telemetry } = this.#host;
    this.#endOperation(error);
    telemetry.capture(error, "desktop.update");
    log("runtime", "error", `Auto-update error: ${error.message}`);
    // Lowering the flag also stops an install that still waits for telemetry, as it looks at the
    // flag again after the wait.
    if (this.#host.installingUpdate) this.#abortUpdateInstall();
    this.#setUpdateState({ ...this.updateState, phase: "error" });
  }

  #abortUpdateInstall(): void {
    this.#host.installingUpdate = false;
    this.#host.isQuitting = false;
    this.#installing.undo();
  }
}

/** Gives the function that looks for new versions from now on; only packaged programs have any. */
export function offerUpdates(
  host: Host,
  updater: ToolkitUpdater,
  installing: Installing,
): () => void {
  const updates = new Updater(host, updater, installing);
  handleIpc(host, "get_update_state", () => updates.updateState);
  handleIpc(host, "check_for_updates_native", () => updates.check());
  handleIpc(host, "install_update_native", () => updates.install());
  return () => {
    if (host.isDev) return;
    // Unref lets the process end although these timers still wait.
    setTimeout(() => updates.checkByItself(), firstCheckMs).unref();
    setInterval(() => updates.checkByItself(), checkEveryMs).unref();
  };
}
