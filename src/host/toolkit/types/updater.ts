/** What the host uses of `electron-updater`. */
export type UpdateInfo = {
  readonly version: string;
  /**
   * Either one text or a list of notes, in which an entry may be null.
   */
  readonly releaseNotes?: string | readonly { readonly note: string | null }[] | null;
};
/**
 * The amounts are bytes; percent runs from 0 to 100 and may have a fraction, so it is rounded
 * before pages see it.
 */
export type UpdateProgress = {
  readonly transferred: number;
  readonly total: number;
  readonly percent: number;
};

export type ToolkitUpdater = {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  on(event: "checking-for-update", listener: () => void): unknown;
  on(event: "update-available", listener: (info: UpdateInfo) => void): unknown;
  on(event: "update-not-available", listener: () => void): unknown;
  on(event: "download-progress", listener: (progress: UpdateProgress) => void): unknown;
  on(event: "update-downloaded", listener: (info: UpdateInfo) => void): unknown;
  on(event: "error", listener: (error: Error) => void): unknown;
  /** Null while it is inactive, as outside of a packaged program. */
  checkForUpdates(): Promise<unknown>;
  /**
   * On Windows, both true mean an install without the installer's windows and a start of the
   * program afterwards.
   */
  quitAndInstall(isSilent?: boolean, isForceRunAfter?: boolean): void;
};
