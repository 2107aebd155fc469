import type { MediaFile, WebPage } from "@proto/ulmera/v1/domain/media_pb";
import type { MessageAction_EventCreated } from "@proto/ulmera/v1/domain/timeline_pb";
import type { ReactElement } from "react";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import type { ComposerTarget } from "@/derived/messages/composer-target";
import type { MessageRow } from "@/derived/messages/message-row";
import type { JoinLinkTarget } from "@/text/share-links";
import { SlotPlace } from "./slot";

type RowAction = (row: MessageRow) => void;

/** What a list of messages tells each of its bubbles: the same for all of them. */
export type MessageViewProps = {
  readonly target: ComposerTarget;
  readonly caps: ChatCapabilities;
  readonly isSelectionMode: boolean;
  /** Everybody stands on the left. */
  readonly isWide: boolean;
  /** A thread, or the messages that are sent later. */
  readonly threadMode?: boolean;
  readonly pinnedMode?: boolean;
  readonly scheduledMode?: { readonly onSendNow: RowAction; readonly onCancel: RowAction };
  readonly onReply: RowAction;
  readonly onEdit: RowAction;
  readonly onDelete: RowAction;
  readonly onTogglePin: RowAction;
  readonly onToggleSelected: RowAction;
  /** Adds the emoji to the user's own reactions, or takes it away. */
  readonly onReactToggle: (row: MessageRow, emoji: string) => void;
  readonly onJumpToMessage: (msgId: bigint) => void;
};

export type MessageBubbleProps = MessageViewProps & {
  readonly row: MessageRow;
  /** All messages of the album that `row` leads. */
  readonly album?: readonly MessageRow[];
  /** The place in a run of messages of one sender. */
  readonly isFirstInGroup: boolean;
  readonly isLastInGroup: boolean;
  /** The user has just jumped to it. */
  readonly isActive: boolean;
  readonly isSelected: boolean;
};

/** What every part of a bubble gets to know of its message. */
export type MessageContentProps = Pick<MessageBubbleProps, "row" | "album" | "target"> & {
  /** In the user's own colour. A channel's posts never are. */
  readonly isOut: boolean;
  /** Words stand below it. */
  readonly hasText: boolean;
};

const place = <Extra extends object = object>() => new SlotPlace<MessageContentProps & Extra>();

/**
 * What a message can hold beside its words, by kind, and who draws it. Whoever builds a kind fills
 * its place from a `chat-brings` of their own and touches no bubble:
 *
 *     export const brings: ChatBrings = { offers: [() => messageContent.poll.fill(PollBubble)] };
 *
 * While a place is empty the message says in one line what it holds, and a link stays a link. The
 * bubble gives room at the sides, and its own corners to pictures that reach its edge.
 */
export const messageContent = {
  /** Photos, videos, albums and documents: sent, on their way, or lost. */
  files: place(),
  /** A voice message or music among them. Until somebody plays it, it is a document. */
  audio: place<{ readonly file: MediaFile }>(),
  poll: place(),
  todo: place(),
  event: place<{ readonly action: MessageAction_EventCreated }>(),
  /** A card under the words. It takes their place, `isAlone`, when they are nothing but the link. */
  joinLink: place<{ readonly link: JoinLinkTarget; readonly isAlone: boolean }>(),
  webPage: place<{ readonly page: WebPage }>(),
  /** Rows of buttons and choices, below the bubble and as wide. */
  botControls: place(),
  /** Emojis and who chose them. `onToggle` changes the user's own. */
  reactions: place<{ readonly onToggle: (emoji: string) => void }>(),
} as const;

export type MessageMenuProps = {
  /** The message that an element belongs to; none beside bubbles and for deleted ones. */
  readonly messageAt: (element: Element) => MessageBubbleProps | null;
  /** All messages of a list: the one element that opens the menu. */
  readonly children: ReactElement;
};

/**
 * The menu of a message: one for a whole list, since hundreds of closed menus would cost more than
 * the messages. It must not be loaded late, because the list stands inside it.
 */
export const messageMenuSlot = new SlotPlace<MessageMenuProps>();
