/*
 * Draws the body of a bubble: attachments, words, link cards, reactions and the way to the thread.
 * `BubbleContent` decides from `facts` which parts show and which of them carries the time.
 * `Attachments` picks one kind of content for the message, and `Content` hands it to the slot for
 * that kind or, while the slot is empty, falls back to a line of text.
 */
import type { ComponentProps, ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { roleColor } from "@/derived/chats/roles";
import { wordsRowOf } from "@/derived/messages/album";
import { isPollOrTodo } from "@/derived/messages/content-kinds";
import type { MessageRow } from "@/derived/messages/message-row";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import {
  type MessageBubbleProps,
  type MessageContentProps,
  messageContent,
} from "@/shell/slots/message-bubble";
import { Slot, type SlotPlace } from "@/shell/slots/slot";
import { messagePreview } from "@/text/previews";
import { renderMessageText } from "@/widgets/message-text/MessageText";
import { CommentsFooter } from "./CommentsFooter";
import { DirectCallCard } from "./DirectCallCard";
import type { BubbleFacts } from "./facts";
import { MessageMeta } from "./MessageMeta";

type Props = { bubble: MessageBubbleProps; facts: BubbleFacts };

/** Everything in a bubble below its head, from top to bottom. */
export function BubbleContent({ bubble, facts }: Props) {
  const { row, album, target, threadMode } = bubble;
  const { isOut, hasText, webPage, joinLink, isMediaOnly, hasReactions } = facts;
  const words = wordsRowOf(row, album);
  const content = { row, album, target, isOut, hasText };
  // The card counts only while its slot is filled. Otherwise a message that is just a link keeps
  // its words, as nothing else would show the link.
  const hasLinkCard = useValue(messageContent.joinLink.filling) !== null && joinLink !== null;
  const isCardAlone = facts.isLinkOnly && hasLinkCard;
  const showsText = hasText && !isCardAlone;
  // For media alone the time lies over the media, so the reactions below it don't take the time
  // along.
  const hasReactionsRow = hasReactions && !isMediaOnly;
  const hasCard = hasLinkCard || webPage !== undefined;
  const meta = (overlay = false) => (
    <MessageMeta {...bubble} time={facts.time} isBroadcast={facts.isChannel} overlay={overlay} />
  );
  // The time shows exactly once: in the reactions row if `hasReactionsRow`, else after the words
  // if no card follows them, else over lone media or on a line of its own. With words, a web page
  // and no reactions, `Words` gets no time and the line below the card has it. The three
  // conditions exclude each other, so a change to one has to be matched in the others.
  return (
    <>
      <Attachments {...content} facts={facts} chatId={target.chatId} />
      {showsText && (
        <Words row={words} chatId={target.chatId}>
          {!hasCard && !hasReactionsRow && meta()}
        </Words>
      )}
      {hasLinkCard && joinLink && (
        <div className="bubble-block">
          <Slot
            of={messageContent.joinLink}
            {...content}
            row={words}
            link={joinLink}
            isAlone={isCardAlone}
          />
        </div>
      )}
      {webPage && (
        <div className="bubble-block">
          <Slot of={messageContent.webPage} {...content} row={words} page={webPage} />
        </div>
      )}
      {(!showsText || hasCard) &&
        !hasReactionsRow &&
        (isMediaOnly ? meta(true) : <div className="bubble-block bubble-line">{meta()}</div>)}
      {hasReactions && (
        <div className="bubble-block bubble-line">
          <Slot
            of={messageContent.reactions}
            {...content}
            onToggle={(emoji: string) => bubble.onReactToggle(row, emoji)}
          />
          {hasReactionsRow && meta()}
        </div>
      )}
      {!threadMode && (row.threadMeta?.replyCount ?? 0) > 0 && row.threadMeta && (
        <CommentsFooter meta={row.threadMeta} chatId={target.chatId} />
      )}
    </>
  );
}

type AttachmentProps = MessageContentProps & { facts: BubbleFacts; chatId: string };

/** What the message holds beside words. */
function Attachments({ facts, chatId, ...content }: AttachmentProps) {
  const { row, isOut } = content;
  // The first match wins, so one kind at most is drawn. Actions other than the two below fall
  // through to the checks after them.
  const action = row.message.action?.kind;
  if (action?.case === "dmCallEnded") {
    return <DirectCallCard call={action.value} isOut={isOut} chatId={chatId} />;
  }
  if (action?.case === "eventCreated") {
    return <Content of={messageContent.event} {...content} action={action.value} />;
  }
  if (row.poll) return <Content of={messageContent.poll} {...content} />;
  if (row.todo) return <Content of={messageContent.todo} {...content} />;
  // The message is a poll or a list, but the row carries neither record, so there is nothing to
  // give to a slot.
  if (isPollOrTodo(row.message)) return <OneLine row={row} />;
  if (!facts.hasFiles) return null;
  return <Content of={messageContent.files} {...content} isMedia={facts.isMedia} />;
}

/**
 * `isMedia` only picks the class of the wrapper and isn't passed on to the slot. `Props` brings in
 * what a place asks for beyond the common content, such as `action` for an event.
 */
type ContentProps<Props extends object> = { of: SlotPlace<Props>; isMedia?: boolean } & Props;

/** The component of a kind, or what the message holds in one line. */
function Content<Props extends MessageContentProps>({
  of,
  isMedia,
  ...props
}: ContentProps<Props>) {
  const isDrawn = useValue(of.filling) !== null;
  if (!isDrawn) return <OneLine row={props.row} />;
  return (
    <div className={isMedia ? "bubble-files" : "bubble-block"}>
      {/* What is left are the place's own. */}
      <Slot {...({ of, ...props } as unknown as ComponentProps<typeof Slot<Props>>)} />
    </div>
  );
}

function OneLine({ row: { message, poll, todo } }: { row: MessageRow }) {
  const { files } = ulmera().stores;
  const preview = useDerived(() => {
    // The words are left out because `Words` draws them itself; the line is to tell of the rest.
    // The poll's question and the list's title come from the row, not from the message.
    const withoutWords = { ...message, text: undefined };
    const texts = { pollQuestion: poll?.question?.text, todoTitle: todo?.title?.text };
    return messagePreview(withoutWords, files, texts);
  }, [message, poll, todo, files]);
  return <p className="wrap-anywhere">{preview}</p>;
}

type WordsProps = { row: MessageRow; chatId: string; children: ReactNode };

/** What the sender wrote, and the time at its end. */
function Words({ row, chatId, children }: WordsProps) {
  const { text = "", entities = [] } = row.message.text ?? {};
  return (
    <div data-msg-text dir="auto" className="message-words bubble-block">
      {entities.some(({ kind }) => kind.case === "roleMention") ? (
        <WordsWithRoles row={row} chatId={chatId} />
      ) : (
        renderMessageText(text, entities)
      )}
      {children}
    </div>
  );
}

/**
 * A component of its own because hooks can't be called conditionally: this way the chat's roles
 * are read only for texts that mention a role.
 */
function WordsWithRoles({ row, chatId }: Omit<WordsProps, "children">) {
  const { chatRoles } = ulmera().stores;
  const roles = useDerived(() => chatRoles.get(chatId) ?? [], [chatId, chatRoles]);
  const { text = "", entities = [] } = row.message.text ?? {};
  // A role that isn't in the list passes undefined to `roleColor` instead of failing.
  const colourOf = (roleId: string) =>
    roleColor(roles.find(({ id }) => uuidToString(id) === roleId)?.color);
  return renderMessageText(text, entities, colourOf);
}
