/*
 * Works out in one pass what the parts of a bubble need to know, so that they don't each read the
 * stores. factsOf joins the row, its chat, the facts of its text, its files and its web page into
 * one flat record. useBubbleFacts derives that record and compares it field by field with the last
 * one, so fields should hold plain values or objects that keep their identity. Files and web pages
 * count as drawn only once their slot is filled; before that the message is treated as words.
 */
import { type Chat, ChatKind, type ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import type { WebPage } from "@proto/ulmera/v1/domain/media_pb";
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { ulmera } from "@/client/current-client";
import { roleColor } from "@/derived/chats/roles";
import { wordsRowOf } from "@/derived/messages/album";
import type { MessageRow } from "@/derived/messages/message-row";
import { senderRoles } from "@/derived/messages/sender-roles";
import { isSameRecord } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { isUuid, uuidToString } from "@/schema/ids";
import { shownChat } from "@/shell/navigation/peeks";
import { type MessageBubbleProps, messageContent } from "@/shell/slots/message-bubble";
import { messageTimeLabel } from "@/text/dates";
import { isVisualFile } from "@/text/media-files";
import { senderDisplayName } from "@/text/names";
import { senderNameColor } from "./sender-colour";
import { type TextFacts, textFacts } from "./text-facts";

/** What a bubble looks like, worked out from its message and from what the client knows. */
export type BubbleFacts = TextFacts & {
  readonly chat: Chat | undefined;
  readonly isChannel: boolean;
  /** Several people write here. */
  readonly isGroupLike: boolean;
  /** In the user's own colour. Posts of a channel are the channel's, whoever wrote them. */
  readonly isOut: boolean;
  readonly isBot: boolean;
  /**
   * In a channel this is the channel's title. Empty means that there is no name to show.
   */
  readonly senderName: string;
  readonly senderRole: ChatRole | undefined;
  readonly nameColour: string;
  readonly showsSender: boolean;
  readonly time: string;
  readonly hasFiles: boolean;
  /** Pictures reach its edges. */
  readonly isMedia: boolean;
  readonly isMediaOnly: boolean;
  readonly isRoundOnly: boolean;
  readonly webPage: WebPage | undefined;
  readonly hasReactions: boolean;
};

type Options = Pick<MessageBubbleProps, "row" | "album" | "target" | "isFirstInGroup">;

/**
 * A page still pending counts as content, though it has no title or picture yet.
 */
export const hasContent = ({ title, description, siteName, photoFileId, pending }: WebPage) =>
  !!(title || description || siteName || photoFileId || pending);

/** The pictures of a message or an album: whether there are any, and whether nothing else is there. */
function mediaOf({ row, album }: Pick<Options, "row" | "album">) {
  const { files } = ulmera().stores;
  const rows = album ?? [row];
  // A file the store doesn't hold gives undefined, so the list of sent files can have gaps.
  const fileOf = (id: Uuid) => files.get(uuidToString(id) ?? "");
  // What is on its way names the files that have arrived already.
  const arrived = rows.filter(({ pendingAttachments }) => !pendingAttachments);
  const sent = arrived.flatMap(({ message }) => message.fileIds.map(fileOf));
  // Attachments on their way are taken from all rows, while sent files come only from rows without
  // any, so no file is counted twice.
  const pending = rows.flatMap(({ pendingAttachments = [] }) => pendingAttachments);
  const isPicture = ({ kind }: (typeof pending)[number]) => kind === "photo" || kind === "video";
  // Counted by files, not rows: one message with two photos is an album, and so is one sent photo
  // beside one pending.
  const isAlbum = sent.length + pending.length > 1;
  // In an album one picture is enough. A single pending one also needs a local address, since
  // without it there is nothing to show yet.
  const isMedia = isAlbum
    ? sent.some(isVisualFile) || pending.some(isPicture)
    : isVisualFile(sent[0]) || pending.some((one) => isPicture(one) && one.localUrl !== undefined);
  // A photo with a PDF is media but not pure. Purity asks for media first, because a check of
  // every file also holds for an empty list.
  return {
    hasFiles: sent.length + pending.length > 0,
    isMedia,
    isPure: isMedia && sent.every(isVisualFile) && pending.every(isPicture),
    isRound: !isAlbum && sent[0]?.video?.isRound === true,
  };
}

const noMedia = { hasFiles: false, isMedia: false, isPure: false, isRound: false };

const isBotUser = (user: User | undefined) => user?.kind === UserKind.BOT;

/**
 * Goes by ids and pending attachments, so it is true before the file records have arrived.
 */
function holdsFiles({ message, pendingAttachments }: MessageRow): boolean {
  return message.fileIds.length > 0 || (pendingAttachments?.length ?? 0) > 0;
}

/**
 * Later facts build on earlier ones: whether this is a channel decides whose message it is, and
 * that decides whether the sender shows.
 */
function factsOf({ row, album, target, isFirstInGroup }: Options): BubbleFacts {
  const client = ulmera();
  const { message, sender, senderId, isOwn, reactions } = row;
  const chat = shownChat(target.chatId);
  // Comments on a post are their writers' own, and so is what people write in a call.
  const isChannel =
    chat?.kind === ChatKind.CHANNEL &&
    message.threadRootMsgId === undefined &&
    isUuid(chat.timelineId, target.timelineId);
  // A chat that isn't known counts as a group, so names are shown rather than left out.
  const isGroupLike = chat?.kind !== ChatKind.DIRECT && chat?.kind !== ChatKind.SAVED;
  const isOut = isOwn && !isChannel;
  const senderName = isChannel ? chat.title : senderDisplayName(sender);
  // The name stands once over a group of messages, and not where the chat itself already tells who
  // writes.
  const showsSender = isFirstInGroup && !isOut && isGroupLike && senderName !== "";
  const senderRole =
    isGroupLike && !isChannel && senderId !== null
      ? senderRoles(client)(target.chatId).get().get(senderId)
      : undefined;
  // In an album the words may belong to another row than the first, so text and web page are read
  // from that one.
  const words = wordsRowOf(row, album).message;
  const text = textFacts(words);
  const isQuoting = !!message.reply || !!message.forward;
  const hasFiles = holdsFiles(row) || album !== undefined;
  // Until somebody draws them they are words.
  const isDrawn = hasFiles && messageContent.files.filling.get() !== null;
  const media = isDrawn ? mediaOf({ row, album }) : noMedia;
  const isMediaOnly = media.isPure && !text.hasText;
  // Stays undefined without a page, and the lookup is skipped.
  const webPageId = words.webPageId && uuidToString(words.webPageId);
  const webPage = webPageId ? client.stores.webPages.get(webPageId) : undefined;
  // A join link in the text keeps the page from being drawn, and so does a page without content or
  // an empty slot.
  const isWebPageDrawn =
    webPage && !text.joinLink && hasContent(webPage) && messageContent.webPage.filling.get();
  // The text facts are spread first, so that the emoji count below can replace theirs. Three
  // emojis in reply to something count as 0 and stay in a bubble.
  return {
    ...text,
    emojiCount: isQuoting || showsSender ? 0 : text.emojiCount,
    chat,
    isChannel,
    isGroupLike,
    isOut,
    isBot: isBotUser(sender) && !isOut,
    senderName,
    senderRole,
    nameColour:
      roleColor(senderRole?.color) ?? senderNameColor(isChannel ? target.chatId : senderId),
    showsSender,
    time: messageTimeLabel(message),
    hasFiles,
    isMedia: media.isMedia,
    isMediaOnly,
    isRoundOnly: isMediaOnly && media.isRound && !isQuoting,
    webPage: isWebPageDrawn ? webPage : undefined,
    hasReactions: reactions.length > 0,
  };
}

/** One look for all of it: a bubble is drawn anew only when one of the answers changes. */
export const useBubbleFacts = ({ row, album, target, isFirstInGroup }: Options): BubbleFacts =>
  useDerived(
    () => factsOf({ row, album, target, isFirstInGroup }),
    [row, album, target, isFirstInGroup],
    isSameRecord,
  );
