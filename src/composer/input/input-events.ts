import type { MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";

/** What stands after a trigger character, and where on the screen that is. */
export type CaretQuery = { text: string; rect: DOMRect };

type QueryListener = (query: CaretQuery | null) => void;
type KeyListener = (event: KeyboardEvent) => boolean;

/** What the input tells its owner. Those that give an answer say whether they used the key. */
export type InputEvents = {
  onChange: (text: string, entities: MessageEntity[]) => void;
  onEnter: () => void;
  onPasteFiles?: (files: File[]) => void;
  onArrowUpEmpty?: () => boolean;
  onMentionQuery?: QueryListener;
  onSlashQuery?: QueryListener;
  onEmojiQuery?: QueryListener;
  onMentionKey?: KeyListener;
  onSlashKey?: KeyListener;
  onEmojiKey?: KeyListener;
};
