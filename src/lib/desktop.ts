import type { DesktopChannel, DesktopNews, HostNews } from "./desktop-channels";

/** The desktop host as the page sees it. A browser has none. */
export type DesktopBridge = {
  readonly isDesktop: boolean;
  readonly platform: "win32" | "darwin" | "linux";
  readonly frameless: boolean;
  /** `invokeDesktop` is the typed way, which also tells telemetry. */
  invoke(channel: DesktopChannel, data?: unknown, trace?: Record<string, string>): Promise<unknown>;
  send<Name extends keyof DesktopNews>(channel: Name, data: DesktopNews[Name]): void;
  /** Returns the function that removes the callback. */
  on<Name extends keyof HostNews>(
    channel: Name,
    callback: (data: HostNews[Name]) => void,
  ): () => void;
};

declare global {
  var desktopBridge: DesktopBridge | undefined;
}

const bridge = globalThis.desktopBridge;

// Fixed for the life of the page.
export const hasDesktopBridge = bridge !== undefined;
export const isDesktopApp = bridge?.isDesktop === true;
export const isFramelessWindow = bridge?.frameless === true;
export const isWindowsDesktop = bridge?.platform === "win32";
export const isLinuxDesktop = bridge?.platform === "linux";
export const supportsGamesWatcher = isWindowsDesktop || isLinuxDesktop;
export const usesSystemScreenPicker = bridge?.platform === undefined || isLinuxDesktop;
