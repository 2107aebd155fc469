import { useLayoutEffect, useState } from "react";
import { useLanguage } from "@/i18n/i18n";
import { loadWantedCode } from "@/lib/wanted-code";
import type { EmojiIndex } from "./emoji-index";
import { loadEmojiData } from "./load-emoji-data";

type Loaded = { language: string; index: EmojiIndex | "failed" };

/** The emoji of the interface language. */
export function useEmojiIndex(): EmojiIndex | "loading" | "failed" {
  const language = useLanguage();
  const [loaded, setLoaded] = useState<Loaded>();
  // Before the first paint: an index that was loaded earlier shows without a spinner.
  useLayoutEffect(() => {
    let isCurrent = true;
    const show = (index: Loaded["index"]) => {
      if (isCurrent) setLoaded({ language, index });
    };
    loadWantedCode(() => loadEmojiData(language)).then(show, () => show("failed"));
    return () => {
      isCurrent = false;
    };
  }, [language]);
  return loaded?.language === language ? loaded.index : "loading";
}
