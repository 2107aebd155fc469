/*
 * Draws one message as an article: the sender's picture at the side, the body, a bot's controls
 * below it and a mark while messages are being selected. What it looks like is worked out once by
 * useBubbleFacts and handed down, so the parts here only choose between forms. The body is a
 * deleted notice, big emojis without a bubble, or a bubble with head and content. State reaches
 * the style sheet through data attributes that are either there or absent. A click selects in
 * selection mode, and a double click answers outside it.
 */
import { emojiFont } from "@/ui/emoji/emoji-font";
import "./bubble.css";
import { Check } from "lucide-react";
import { type MouseEvent, memo, type ReactNode, useId } from "react";
import { useTranslate } from "@/i18n/i18n";
import { type MessageBubbleProps, messageContent } from "@/shell/slots/message-bubble";
import { Slot } from "@/shell/slots/slot";
import { emojiScale } from "@/text/emoji-only";
import { cn } from "@/ui/cn";
import { BubbleContent } from "./BubbleContent";
import { BubbleHead } from "./BubbleHead";
import { BubbleTail } from "./BubbleTail";
import { type BubbleFacts, useBubbleFacts } from "./facts";
import { MessageMeta } from "./MessageMeta";
import { SenderPicture } from "./SenderPicture";

/**
 * Elements that keep a double click for themselves. It is matched against the pressed element and
 * its ancestors, so an icon inside a button counts as the button.
 */
const controls = "a, button, input, video, [role=slider]";

/** One message, with everything that belongs to it. */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { row, target, isWide, isSelectionMode, isSelected, isFirstInGroup, isLastInGroup } = props;
  const facts = useBubbleFacts(props);
  // In the wide layout own messages aren't set to the right, and they get a picture column like
  // the others.
  const isRight = facts.isOut && !isWide;
  const isDeleted = row.message.isDeleted;
  // A deleted message loses its controls even if its components are still in the record.
  const hasControls = row.message.components.length > 0 && !isDeleted;
  // Lists of pinned or scheduled messages and the selection mode all turn answering off.
  const isReading = !props.pinnedMode && !props.scheduledMode && !isSelectionMode;
  // What the service doesn't have yet can't be answered.
  const canReply = isReading && props.caps.canSend && row.msgId > 0n && !isDeleted;

  const reply = ({ target, currentTarget }: MouseEvent) => {
    // React passes events up through its own tree, so a press in a dialog drawn elsewhere on the
    // page arrives here too. The check with contains goes by the page's tree and drops it.
    const element = target as Element;
    // Two quick presses on a button are its own, and so is what happens in a dialog of the message.
    if (element.closest(controls) || !currentTarget.contains(element)) return;
    // A double click on words selects one of them.
    if (canReply && !getSelection()?.toString().trim()) props.onReply(row);
  };
  // Ties the article to its body, so that a screen reader can read the words as its description.
  const bodyId = useId();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: by keyboard the message's menu does the same
    <article
      // Who wrote it stands only over the first of several, and never over own ones.
      aria-label={facts.senderName}
      aria-describedby={bodyId}
      data-middle-message-id={String(row.msgId)}
      data-right={flag(isRight)}
      data-first={flag(isFirstInGroup)}
      data-last={flag(isLastInGroup)}
      data-active={flag(props.isActive)}
      data-selected={flag(isSelected)}
      data-selecting={flag(isSelectionMode)}
      data-controls={flag(hasControls)}
      onDoubleClick={reply}
      onClick={isSelectionMode ? () => props.onToggleSelected(row) : undefined}
      className="message"
    >
      {(isWide || (!facts.isOut && facts.isGroupLike)) && (
        <SenderPicture {...{ row, facts }} chatId={target.chatId} isShown={isLastInGroup} />
      )}
      <div id={bodyId} className="message-body">
        <Body bubble={props} facts={facts} />
        {hasControls && (
          <Slot
            // An edited message begins with fresh controls.
            key={String(row.message.editedAtMs)}
            of={messageContent.botControls}
            {...{ row, target, isOut: facts.isOut, hasText: facts.hasText }}
          />
        )}
      </div>
      {isSelectionMode && <SelectionMark isSelected={isSelected} />}
    </article>
  );
});

/** Attributes of the page that are there or not. */
const flag = (isOn: boolean) => (isOn ? "" : undefined);

type BodyProps = { bubble: MessageBubbleProps; facts: BubbleFacts };

/**
 * The order of the cases matters: a deleted message is caught first, so its old text is never
 * drawn as big emojis.
 */
function Body({ bubble, facts }: BodyProps) {
  const { row } = bubble;
  if (row.message.isDeleted) {
    return (
      <Bubble bubble={bubble} facts={facts}>
        <DeletedWords />
      </Bubble>
    );
  }
  // The count is already 0 for a message that quotes, forwards or shows its sender, so leaving out
  // the head here loses nothing.
  if (facts.emojiCount > 0) {
    return (
      <div data-emoji-big className="big-emoji">
        <span
          style={{ fontSize: `${emojiScale(facts.emojiCount) * 0.9}rem` }}
          className={`select-text ${emojiFont}`}
        >
          {row.message.text?.text.trim()}
        </span>
        <MessageMeta {...bubble} time={facts.time} isBroadcast={facts.isChannel} overlay />
      </div>
    );
  }
  const { forward, reply } = row.message;
  // A round video alone shows no name. It counts as round only if it has no forward or reply, so
  // such a message has no head at all.
  const hasHead = (facts.showsSender && !facts.isRoundOnly) || forward || reply;
  return (
    <Bubble bubble={bubble} facts={facts}>
      {hasHead && <BubbleHead {...{ row, facts }} onJumpToMessage={bubble.onJumpToMessage} />}
      <BubbleContent bubble={bubble} facts={facts} />
    </Bubble>
  );
}

/**
 * The shell shared by deleted and ordinary messages. The tail goes with the last bubble of a
 * group, unless pictures are all it holds, and own colour goes before the look of a bot.
 */
function Bubble({ bubble, facts, children }: BodyProps & { children: ReactNode }) {
  const { isOut, isBot, isMedia, isMediaOnly, isRoundOnly } = facts;
  return (
    <div
      data-bubble
      data-look={isOut ? "own" : isBot ? "bot" : undefined}
      data-media={flag(isMedia)}
      data-media-only={flag(isMediaOnly)}
      data-round={flag(isRoundOnly)}
      className="bubble"
    >
      {bubble.isLastInGroup && !isMediaOnly && <BubbleTail />}
      {children}
    </div>
  );
}

function DeletedWords() {
  const translate = useTranslate();
  return <em className="opacity-(--meta-opacity)">{translate("ulmera.middle.bubble.deleted")}</em>;
}

/**
 * Only decoration: the press is taken by the article, which also carries the selected state as an
 * attribute.
 */
function SelectionMark({ isSelected }: { isSelected: boolean }) {
  return (
    <span
      aria-hidden="true"
      className={cn(
        "absolute right-0 bottom-1.5 grid size-5 place-items-center rounded-full",
        isSelected
          ? "bg-primary text-primary-foreground"
          : "inset-ring-[1.5px] inset-ring-foreground/35",
      )}
    >
      {isSelected && <Check className="size-3.5" />}
    </span>
  );
}
