import type { ClientWork } from "@/client/boot/client-work";
import { onLanguageReady, resolvedLanguage } from "@/i18n/i18n";
import { loadEmojiData } from "@/ui/emoji/load-emoji-data";

/** Has the emoji of the language at hand before somebody looks for one, but not in anybody's way. */
export const preloadEmojiData: ClientWork = () => {
  const load = () => {
    // Whoever opens the picker tries again.
    loadEmojiData(resolvedLanguage()).catch(() => {});
  };
  return onLanguageReady(() => {
    if ("requestIdleCallback" in window) requestIdleCallback(load);
    else setTimeout(load, 5000);
  });
};
