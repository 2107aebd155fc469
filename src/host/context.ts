import type { DesktopTelemetry } from "@/telemetry/host/types";
import type { HostLog, LogFile } from "./log";
import type { Tray } from "./toolkit/types/system";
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
  /** For what telemetry hears from somebody else. */
  readonly logFile: LogFile;
  /** Where the program keeps what is its own. */
  readonly userData: string;
  /** Runs from its sources. */
  readonly isDev: boolean;
  /** Whether a crash loop may cost local data: while one develops, crashes are no fault of theirs. */
  readonly crashGuardEnabled: boolean;
  /** The one window; null before the first and once it was destroyed. */
  mainWindow: ToolkitWindow | null;
  /** Held here: the system takes away the icon of one that nobody holds. */
  tray: Tray | null;
  /** Whether closing the window closes it. Otherwise the program lives on in the tray. */
  isQuitting: boolean;
  /** Two windows are there for a moment, or none. */
  recreatingWindow: boolean;
  /** The installer of a new version ends the program: nothing may hold it back. */
  installingUpdate: boolean;
  /** The newest link that no window has shown yet. */
  pendingDeepLink: string | null;
  /** Whether F12 shows what developers want to see. */
  enableF12DevTools: boolean;
};

export const liveWindow = ({ mainWindow }: Pick<Host, "mainWindow">): ToolkitWindow | null =>
  mainWindow && !mainWindow.isDestroyed() ? mainWindow : null;
