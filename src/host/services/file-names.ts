import { existsSync } from "node:fs";
import { posix, win32 } from "node:path";

/** Windows takes these for devices, whatever follows the dot. */
const devices = /^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** A name that stays in its folder, whoever has thought of it. */
export function sanitizeFileName(fileName: string, platform = process.platform): string {
  const isWindows = platform === "win32";
  const path = isWindows ? win32 : posix;
  const name = path
    .basename(fileName || "file")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
    .replace(/[\0-\x1f]/g, "")
    // These turn the writing direction: "photo-gpj.exe" could look like "photo-exe.jpg".
    .replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, "")
    .replace(/^[.\s]+/, "")
    .trim();
  // There "a:b.txt" would be a hidden part of the file "a".
  const plain = isWindows
    ? name
        .replace(/[<>:"\\|?*]/g, "_")
        .replace(/[.\s]+$/, "")
        .replace(devices, "_$&")
    : name;
  return plain || "file";
}

/** Disks take 255 bytes. A number, and the mark of an unfinished download, still need room. */
const longestBytes = 230;

/** Halves no letter. */
const cut = (text: string, bytes: number) =>
  new TextDecoder().decode(Buffer.from(text).subarray(0, bytes), { stream: true });

/** Most disks take "Photo.jpg" and "photo.jpg" for one file. */
export const sameFile = (path: string): string => path.normalize("NFC").toLowerCase();

/** The first free one of "photo.jpg", "photo (1).jpg" and so on. `taken` holds what is soon to be there. */
export function uniquePath(
  folder: string,
  fileName: string,
  taken: ReadonlySet<string> = new Set(),
): string {
  const path = process.platform === "win32" ? win32 : posix;
  const parts = path.parse(sanitizeFileName(fileName));
  const ext = cut(parts.ext, 60);
  const name = cut(parts.name, longestBytes - Buffer.byteLength(ext));
  for (let count = 0; ; count++) {
    const wanted = path.join(folder, count === 0 ? name + ext : `${name} (${count})${ext}`);
    if (!existsSync(wanted) && !taken.has(sameFile(wanted))) return wanted;
  }
}
