import { isRecord } from "@/lib/is-record";
import { PersistedValue } from "@/lib/store/persisted-value";
import { invokeDesktop } from "@/telemetry/invoke-desktop";

export const SAVED_PATHS_LIMIT = 500;

type SavedPaths = Readonly<Record<string, string>>;

/** By file: where the desktop app has put it. */
export const savedPaths = new PersistedValue<SavedPaths>("ulmera:saved-paths", {
  parse(text) {
    try {
      const stored: unknown = JSON.parse(text ?? "{}");
      return isRecord(stored) ? (stored as SavedPaths) : {};
    } catch {
      return {};
    }
  },
  format: JSON.stringify,
});

/** Beyond the limit, those that were saved first are forgotten. */
export function rememberSavedPath(fileId: string, path: string): void {
  const paths = Object.entries({ ...savedPaths.get(), [fileId]: path });
  savedPaths.set(Object.fromEntries(paths.slice(-SAVED_PATHS_LIMIT)));
}

export const forgetSavedPaths = (): void => savedPaths.set({});

export const pathExists = (path: string): Promise<boolean> =>
  invokeDesktop("path_exists", path).then(
    (answer) => answer === true,
    () => false,
  );

/** Shows a saved file in the system's file manager. */
export function revealInFolder(path: string): void {
  invokeDesktop("reveal_in_folder", path).catch(() => {
    // The host has reported it.
  });
}
