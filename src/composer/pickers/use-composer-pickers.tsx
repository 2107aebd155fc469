/*
 * Joins the input to its three lists: mentions, commands and emoji. The input reports a query
 * through the events, the query yields items, and the items feed both the list on screen and the
 * handler for its keys. Enter, Tab and a click end in the same choose function, which hands the
 * choice to the input's handle. The caller renders the lists and passes the events on.
 */
import type { RefObject } from "react";
import type { InputEvents, RichTextInputHandle } from "@/composer/input/entry";
import { EmojiShortcutGrid } from "./EmojiShortcutGrid";
import { moveInGrid, moveInList, optionId } from "./list-keys";
import { MentionPicker } from "./MentionPicker";
import type { EmojiShortcutItem, MentionPickerItem, SlashPickerItem } from "./picker-items";
import { SlashCommandPicker } from "./SlashCommandPicker";
import { useCaretQuery, useListKeys } from "./use-caret-list";
import { useEmojiItems, useMentionItems, useSlashItems } from "./use-picker-items";

type PickerEvents = Pick<
  InputEvents,
  "onMentionQuery" | "onMentionKey" | "onSlashQuery" | "onSlashKey" | "onEmojiQuery" | "onEmojiKey"
>;

type Options = {
  chatId: string;
  input: RefObject<RichTextInputHandle | null>;
  /** What the lists stand above. */
  anchor: RefObject<HTMLElement | null>;
};

/** The lists at the caret: what the input has to tell them, and how they look. */
export function useComposerPickers({ chatId, input, anchor }: Options) {
  const mention = useCaretQuery();
  const slash = useCaretQuery();
  const emoji = useCaretQuery();
  // The text is undefined while a list is closed but empty right after a lone "@", which already
  // offers everybody up to the limit.
  const people = useMentionItems(chatId, mention.query?.text);
  const commands = useSlashItems(chatId, slash.query?.text);
  const emojis = useEmojiItems(emoji.query?.text);

  // The input closes the list once it has put the choice in.
  const chooseMention = ({ insert }: MentionPickerItem) => input.current?.applyMention(insert);
  // Until the input is mounted its ref is null, and a choice does nothing.
  const chooseCommand = ({ name }: SlashPickerItem) => input.current?.applySlashCommand(name);
  const chooseEmoji = (item: EmojiShortcutItem) => input.current?.applyEmojiShortcut(item.emoji);

  // useListKeys is a hook, so these calls must stay unconditional and in the same order.
  const events: PickerEvents = {
    onMentionQuery: mention.report,
    onMentionKey: useListKeys(mention, people, moveInList, chooseMention),
    onSlashQuery: slash.report,
    onSlashKey: useListKeys(slash, commands, moveInList, chooseCommand),
    onEmojiQuery: emoji.report,
    onEmojiKey: useListKeys(emoji, emojis, moveInGrid, chooseEmoji),
  };

  // The first two render nothing without items. The emoji grid needs the query's rect as well,
  // hence the check before it.
  const lists = (
    <>
      <MentionPicker
        anchor={anchor}
        items={people}
        activeIndex={mention.active}
        onSelect={chooseMention}
        onHover={mention.setActive}
      />
      <SlashCommandPicker
        anchor={anchor}
        items={commands}
        activeIndex={slash.active}
        onSelect={chooseCommand}
        onHover={slash.setActive}
      />
      {emoji.query && (
        <EmojiShortcutGrid
          rect={emoji.query.rect}
          items={emojis}
          activeIndex={emoji.active}
          onSelect={chooseEmoji}
          onHover={emoji.setActive}
        />
      )}
    </>
  );

  // Clearing the queries is enough: without one the items become empty and the lists go away.
  const close = () => {
    for (const list of [mention, slash, emoji]) list.close();
  };
  // At most one of them is open: each begins with another sign.
  const open = [
    people.length > 0 && mention,
    commands.length > 0 && slash,
    emojis.length > 0 && emoji,
  ].find(Boolean);
  // The lists share the same option ids, so an id is clear only while a single list is open.
  // Undefined means that there is no row to name.
  return { events, lists, close, activeOption: open ? optionId(open.active) : undefined };
}
