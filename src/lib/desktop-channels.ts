/*
 * All that the page and the desktop host say to each other. The host reads what arrives as unknown
 * data all the same: a page wrote it.
 */

/** A game that runs on this computer. */
export type RunningGame = {
  readonly name: string;
  /** A PNG; empty without one. */
  readonly iconBase64: string;
  /** Seconds since 1970. */
  readonly startTime: number;
  readonly isForegroundFullscreen?: boolean;
  readonly exePath?: string;
  readonly windowTitle?: string;
};

export const updatePhases = [
  "idle",
  "checking",
  "downloading",
  "downloaded",
  "installing",
  "error",
] as const;
export type UpdatePhase = (typeof updatePhases)[number];

/** How far the desktop app is with its next version. */
export type UpdateState = {
  readonly phase: UpdatePhase;
  readonly version?: string;
  /** Markdown. */
  readonly releaseNotes?: string;
  /** From 0 to 100. */
  readonly percent?: number;
  readonly upToDate?: boolean;
};

export type AutostartPrefs = {
  /** The system starts the app when the user signs in to it. */
  readonly autoStart: boolean;
  /** The window then stays hidden in the tray. */
  readonly startMinimized: boolean;
};

export type FramePrefs = {
  /** The window has the title bar of the system. */
  readonly linuxNativeFrame: boolean;
};

export type NotificationRequest = {
  readonly title: string;
  readonly body?: string;
  /** A newer one with the same tag takes its place. */
  readonly tag?: string;
  /** Where a click leads, beginning with "/". */
  readonly route: string;
  readonly iconDataUrl?: string;
  /** The window's entry in the taskbar flashes until somebody looks. */
  readonly attention?: boolean;
};

/** A screen or a window that can be shared. */
export type ScreenSource = {
  readonly id: string;
  readonly name: string;
  /** A data URL. */
  readonly thumbnail: string;
  readonly kind: "screen" | "window";
};

export type ScreenPickerSelection = {
  /** Null when the user wants to share nothing after all. */
  readonly sourceId: string | null;
  readonly audioMode: "none" | "system" | "app";
  readonly kind?: ScreenSource["kind"];
};

export type GameSource =
  | { readonly found: false }
  | { readonly found: true; readonly sourceId: string; readonly name: string };

export type AudioStreamFormat = { readonly sampleRate: number; readonly channels?: number };

export type SaveState = "done" | "canceled" | "error";

type Request<Data, Reply> = { readonly data: Data; readonly reply: Reply };
type None = undefined;

/** What the page asks of the host. */
export type DesktopRequests = {
  get_app_version: Request<None, string>;
  get_resource_path: Request<string, string>;
  open_logs_folder: Request<None, None>;
  flush_storage: Request<None, None>;
  relaunch_app: Request<None, None>;
  /** Never answers. */
  emulate_crash: Request<None, None>;
  window_minimize: Request<None, None>;
  /** Whether the window is maximised now. */
  window_maximize_toggle: Request<None, boolean>;
  window_close: Request<None, None>;
  set_title_bar_overlay: Request<{ readonly color: string; readonly symbolColor: string }, None>;
  get_window_frame_prefs: Request<None, FramePrefs>;
  set_window_frame_prefs: Request<FramePrefs, None>;
  /** 32 bytes as base64; null where the system keeps no secrets. */
  cache_key_get: Request<{ readonly namespace: string }, string | null>;
  /** Never answers. */
  drop_local_cache: Request<None, None>;
  "stream-game-source": Request<string, GameSource>;
  start_games_watcher: Request<None, None>;
  stop_games_watcher: Request<None, None>;
  get_running_games: Request<None, readonly RunningGame[]>;
  set_game_exclusions: Request<{ readonly paths: readonly string[] }, None>;
  update_games_watcher_nvidia_database: Request<{ readonly xmlContent: string }, 1>;
  "start-app-audio": Request<
    { readonly candidate: number; readonly name: string },
    AudioStreamFormat | null
  >;
  "stop-app-audio": Request<None, None>;
  "is-app-audio-supported": Request<None, boolean>;
  "get-window-app-info": Request<
    { readonly hwnd: number; readonly title: string },
    { readonly pid: number | null; readonly icon: string }
  >;
  save_file: Request<
    { readonly bytes: Uint8Array; readonly fileName: string },
    { readonly path: string }
  >;
  download_to_folder: Request<
    { readonly url: string; readonly fileName: string; readonly key: string },
    None
  >;
  download_cancel: Request<{ readonly key: string }, None>;
  reveal_in_folder: Request<string, None>;
  path_exists: Request<string, boolean>;
  get_download_dir: Request<None, string>;
  choose_download_dir: Request<None, string | null>;
  reset_download_dir: Request<None, string>;
  get_autostart_prefs: Request<None, AutostartPrefs>;
  set_autostart_prefs: Request<AutostartPrefs, AutostartPrefs>;
  /** An empty combination clears it. Whether it is registered now. */
  set_mic_hotkey: Request<string, boolean>;
  get_update_state: Request<None, UpdateState>;
  check_for_updates_native: Request<None, null>;
  install_update_native: Request<None, None>;
  show_notification: Request<NotificationRequest, None>;
  set_telemetry_consent: Request<{ readonly enabled: boolean }, None>;
};

/** What the page tells the host without waiting for an answer. */
export type DesktopNews = {
  set_verbose_logs: boolean;
  toggle_f12_devtools: boolean;
  "screen-picker-selected": ScreenPickerSelection;
};

/** What the host tells the page. */
export type HostNews = {
  /** The whole link, with its scheme. */
  "deep-link": string;
  "show-screen-picker": readonly ScreenSource[];
  download_progress: { readonly key: string; readonly received: number; readonly total: number };
  download_done: { readonly key: string; readonly state: SaveState; readonly path?: string };
  updateState: UpdateState;
  /** Samples of all channels in turns. */
  "app-audio-frame": Float32Array;
  gameStarted: RunningGame;
  gameStopped: RunningGame;
  mic_hotkey_pressed: undefined;
};

export type DesktopChannel = keyof DesktopRequests;

export type DataFor<Channel extends DesktopChannel> = DesktopRequests[Channel]["data"];
export type ReplyOf<Channel extends DesktopChannel> = DesktopRequests[Channel]["reply"];
