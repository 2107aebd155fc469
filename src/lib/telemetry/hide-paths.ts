import { remembering } from "./remembering";
import { sanitizeText } from "./sanitize";

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");

/**
 * What errors of the file system put between quotes: it names people and their files. A quote inside of
 * a path ("/boys' songs/a") has more of the path behind it; the words after the path stay.
 */
const quotedPath = new RegExp(
  String.raw`(['"\`])(?:/|~/|\\\\|[a-z]:[\\/]|file://)(?:` +
    String.raw`[^\n]{0,1000}?\1(?![\w/\\]|[^\n'"\`]{0,200}[\\/][^\n'"\`]{0,200}\1)` +
    // Without a clear end the last quote counts.
    String.raw`|[^\n]{0,1000}\1)`,
  "gi",
);

/** Somebody's home, wherever a path begins. */
const home =
  /(?<=^|[\s('"`=]|file:\/\/)(?:\/home\/|\/Users\/|\/?[a-z]:[\\/]Users[\\/])[^\s\\/:'"`)]+/gi;

/**
 * `sanitizeText` for a program that runs on somebody's computer: the given folders read "~", and a
 * path between quotes "[path]".
 */
export function pathHider(folders: readonly string[]): (text: string) => string {
  const spellings = folders
    .filter((folder) => folder.length > 1)
    .flatMap((folder) => [folder, folder.replaceAll("\\", "/"), encodeURI(folder)])
    // The longest first: the user's data lie inside of the home folder.
    .sort((a, b) => b.length - a.length);
  const known = spellings.length > 0 ? new RegExp(spellings.map(escaped).join("|"), "gi") : null;
  return remembering((text) => {
    const hidden = text.replace(quotedPath, "[path]");
    return sanitizeText((known ? hidden.replace(known, "~") : hidden).replace(home, "~"));
  });
}
