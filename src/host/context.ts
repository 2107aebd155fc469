import type { DesktopTelemetry } from "@/telemetry/host/types";
import type { HostLog } from "./log";
import type { DesktopToolkit } from "./toolkit/types/toolkit";
import type { ToolkitWindow } from "./toolkit/types/window";

export type HostSetup = {
  /** The address of the program's page. */
  readonly page: string;
  /** The file of the built bridge. What else belongs to the host lies beside it. */
  readonly bridge: string;
  readonly args: readonly string[];
  readonly env: NodeJS.ProcessEnv;
};

/** What all parts of the desktop host share. One for the whole program. */
export type Host = {
  readonly toolkit: DesktopToolkit;
  readonly setup: HostSetup;
  readonly telemetry: DesktopTelemetry;
  readonly log: HostLog;
  /** Where the program keeps what is its own. */
  readonly userData: string;
  /** Runs from its sources. */
  readonly isDev: boolean;
  /** Whether a crash loop may cost local data: while one develops, crashes are no fault of theirs. */
  readonly isCrashGuardOn: boolean;
  /** The one window; null before the first and once it was destroyed. */
  window: ToolkitWindow | null;
  /** Whether closing the window closes it. Otherwise the program lives on in the tray. */
  isQuitting: boolean;
  /** Two windows are there for a moment, or none. */
  isReplacingWindow: boolean;
  /** The installer of a new version ends the program: nothing may hold it back. */
  isInstallingUpdate: boolean;
  /** The newest link that no window has shown yet. */
  pendingLink: string | null;
  /** Whether F12 shows what developers want to see. */
  hasDevTools: boolean;
};

export const liveWindow = ({ window }: Pick<Host, "window">): ToolkitWindow | null =>
  window && !window.isDestroyed() ? window : null;
