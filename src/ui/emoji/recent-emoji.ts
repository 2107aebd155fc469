import { PersistedValue } from "@/lib/store/persisted-value";

const maxRecent = 32;

function parse(text: string | null): readonly string[] {
  try {
    const list: unknown = JSON.parse(text ?? "[]");
    return Array.isArray(list) ? list.filter((emoji) => typeof emoji === "string") : [];
  } catch {
    return [];
  }
}

/** The emoji used last, newest first; kept on this device. */
export const recentEmoji = new PersistedValue<readonly string[]>("ulmera:recent-emoji", {
  parse,
  format: (list) => JSON.stringify(list),
});

export function addRecentEmoji(emoji: string): void {
  const others = recentEmoji.get().filter((other) => other !== emoji);
  recentEmoji.set([emoji, ...others].slice(0, maxRecent));
}
