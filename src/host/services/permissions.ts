import type { Host } from "../context";

/** What a messenger needs. Whatever isn't named here a page doesn't get. */
const granted = new Set([
  "media",
  "display-capture",
  "clipboard-sanitized-write",
  "fullscreen",
  "speaker-selection",
  "screen-wake-lock",
  "persistent-storage",
]);

export function limitPermissions({ toolkit }: Host): void {
  toolkit.session.defaultSession.setPermissionRequestHandler((_page, permission, answer) =>
    answer(granted.has(permission)),
  );
}
