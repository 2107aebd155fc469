import { PersistedValue, textList } from "@/lib/store/persisted-value";

const maxRecent = 32;

/** The emoji used last, newest first; kept on this device. */
export const recentEmoji = new PersistedValue("ulmera:recent-emoji", textList);

export function addRecentEmoji(emoji: string): void {
  const others = recentEmoji.get().filter((other) => other !== emoji);
  recentEmoji.set([emoji, ...others].slice(0, maxRecent));
}
