/** One emoji of a data set. */
export type EmojiRecord = {
  unicode: string;
  label: string;
  tags?: readonly string[];
  emoticon?: string | readonly string[];
  group?: number;
  /** Its place in the standard order. */
  order?: number;
};

/** The localized name of a group; `order` is the group's number. */
export type EmojiGroupName = { order: number; message: string };

export type EmojiIndex = {
  groups: { title: string; iconEmoticon: string; emoticons: string[] }[];
  searchEntries: { emoji: string; searchText: string }[];
};

export type EmojiLanguage = "ru" | "en";

/** The groups on show with their icons. Group 2, skin tones and hair, is only parts of emoji. */
export const EMOJI_GROUP_ICONS: readonly (readonly [group: number, icon: string])[] = [
  [0, "😀"],
  [1, "👋"],
  [3, "🐶"],
  [4, "🍔"],
  [5, "✈️"],
  [6, "⚽"],
  [7, "💡"],
  [8, "❤️"],
  [9, "🏁"],
];

const shownGroups = new Set<number | undefined>(EMOJI_GROUP_ICONS.map(([group]) => group));

/** What a query is looked for in; nothing for emoji outside the groups on show. */
export function emojiSearchText(emoji: EmojiRecord, language: EmojiLanguage): string | undefined {
  if (!shownGroups.has(emoji.group)) return undefined;
  const words = [emoji.label, ...(emoji.tags ?? []), String(emoji.emoticon ?? "")];
  return words.join(" ").toLocaleLowerCase(language);
}

/** The groups and search texts of one language; Russian emoji are found by English words too. */
export function buildEmojiIndex(
  localized: readonly EmojiRecord[],
  english: readonly EmojiRecord[],
  groupNames: readonly EmojiGroupName[],
  language: EmojiLanguage,
): EmojiIndex {
  const names = new Map(groupNames.map(({ order, message }) => [order, message]));
  const groups = EMOJI_GROUP_ICONS.flatMap(([group, iconEmoticon]) => {
    const title = names.get(group);
    const emoticons = localized
      .filter((emoji) => emoji.group === group)
      .sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
      .map((emoji) => emoji.unicode);
    return title && emoticons.length > 0 ? [{ title, iconEmoticon, emoticons }] : [];
  });

  const texts = new Map<string, string>();
  const collect = (set: readonly EmojiRecord[], setLanguage: EmojiLanguage) => {
    for (const emoji of set) {
      const text = emojiSearchText(emoji, setLanguage);
      if (text === undefined) continue;
      const known = texts.get(emoji.unicode);
      texts.set(emoji.unicode, known === undefined ? text : `${known} ${text}`);
    }
  };
  collect(localized, language);
  if (language === "ru") collect(english, "en");
  return {
    groups,
    searchEntries: Array.from(texts, ([emoji, searchText]) => ({ emoji, searchText })),
  };
}

const maxResults = 200;

/** The emoji whose words contain the query, in the order of the index. */
export function searchEmoji({ searchEntries }: EmojiIndex, query: string): string[] {
  return searchEntries
    .filter(({ searchText }) => searchText.includes(query))
    .slice(0, maxResults)
    .map(({ emoji }) => emoji);
}
