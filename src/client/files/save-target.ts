import { appTelemetry } from "@/telemetry/app-telemetry";

declare global {
  /** Not every browser lets a page write into a file that the user chose. */
  var showSaveFilePicker:
    | ((options: { suggestedName: string }) => Promise<FileSystemFileHandle>)
    | undefined;
}

/** The file that the user chose; null when they chose none. */
export async function pickSaveTarget(
  suggestedName: string,
): Promise<FileSystemWritableFileStream | "no-picker" | null> {
  if (!globalThis.showSaveFilePicker) return "no-picker";
  try {
    const file = await globalThis.showSaveFilePicker({ suggestedName });
    return await file.createWritable();
  } catch (error) {
    if (error instanceof DOMException && error.name === "AbortError") {
      appTelemetry.event("media.save.picker.cancelled");
    } else appTelemetry.capture(error, { handled: true, groupKey: "media.save.picker" });
    return null;
  }
}

const DOWNLOAD_START_MS = 30_000;

/** Hands a file to the browser's own downloads. */
export function anchorDownload(blob: Blob, fileName: string): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(blob);
  link.download = fileName;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_START_MS);
}
