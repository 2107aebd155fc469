/*
 * Builds the message form and joins the hooks behind it: writing holds the text field, attachments
 * the files, and sending takes both, with the quote, when the form is submitted. The hooks run in
 * a fixed order because later ones use what earlier ones return: the pickers need the input, while
 * creation and recorders need the address from sending. Recordings and created messages go out
 * beside the text, not through `submit`. Edit and reply come from the parent by props; the state
 * kept here is little more than whether the emoji are open.
 */
import { Smile } from "lucide-react";
import { type FormEvent, useEffect, useRef, useState } from "react";
import { AttachmentStrip, useAttachments } from "@/composer/attachments/entry";
import { BotKeyboardRows, BotKeyboardToggle, useBotKeyboard } from "@/composer/bot-keyboard/entry";
import { useCreation, useScheduling } from "@/composer/create/entry";
import { RichTextInput } from "@/composer/input/entry";
import { EmojiPickerPopover, useComposerPickers } from "@/composer/pickers/entry";
import { useRecorders } from "@/composer/recorders/entry";
import { DEFAULT_CHAT_CAPABILITIES } from "@/derived/messages/capabilities";
import { useTranslate } from "@/i18n/i18n";
import type { ComposerProps } from "@/shell/slots/composer";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { keepNewFocus } from "@/ui/menus/keep-new-focus";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { isCoarsePointer } from "@/ui/pointer";
import { AttachMenu, FileInput } from "./AttachMenu";
import { AttachmentEditor } from "./AttachmentEditor";
import { ComposerBanner } from "./ComposerBanner";
import { EmojiPanel } from "./EmojiPanel";
import { placeOf } from "./places";
import { ScheduledButton } from "./ScheduledButton";
import { SendButton } from "./SendButton";
import { useReplyQuote } from "./use-reply-quote";
import { useSending } from "./use-sending";
import { useWriting } from "./use-writing";

/** The island at the bottom of a chat or a thread, where messages are written. */
export function MessageComposer(props: ComposerProps) {
  const {
    target,
    caps = DEFAULT_CHAT_CAPABILITIES,
    replyToMessageId,
    replyRow,
    editingRow,
  } = props;
  const translate = useTranslate();
  const anchor = useRef<HTMLDivElement>(null);
  // A second file input without a filter for types, clicked by the strip's add button. It is only
  // mounted while there are attachments.
  const moreFiles = useRef<HTMLInputElement>(null);
  const isCompact = useWindowSizeClass() === "compact";
  const [isEmojiOpen, setEmojiOpen] = useState(false);
  // One state serves two looks: in a compact window it opens the panel under the form, otherwise
  // the popover. Resizing the window changes the look without closing the emoji.
  const hasEmojiPanel = isCompact && isEmojiOpen;
  const quote = useReplyQuote(target, replyToMessageId);
  const isEditing = Boolean(editingRow);
  // Goes by the id, not the row, so the banner shows even before the answered message is loaded.
  const isReplying = Boolean(replyToMessageId);

  // `caps` comes after the spread so that the default also holds when the parent passes none.
  const attachments = useAttachments({ place: placeOf(target), ...props, caps });
  const writing = useWriting({
    place: {
      ...target,
      canDraft: caps.canDraft,
      replyToMsgId: replyToMessageId ?? undefined,
    },
    edited: editingRow ? { msgId: editingRow.msgId, text: editingRow.message.text } : undefined,
    // `pickers` is declared below, since it needs the input from here. This may therefore run only
    // after the render has got past that declaration; a call from within `useWriting` itself would
    // throw.
    onLoad: () => pickers.close(),
  });
  const { input, isBlank } = writing;
  const pickers = useComposerPickers({ chatId: target.chatId, input, anchor });
  const { submit, schedule, cancelEdit, address } = useSending({
    ...props,
    quote,
    writing,
    attachments,
  });
  const hasAttachments = attachments.list.length > 0;
  // One file with a blank text is content, so it can be sent. During an edit the send button stays
  // enabled even without content.
  const hasContent = !isBlank || hasAttachments;

  // Each sends a message of its own, which answers what this one would have.
  const besides = {
    caps,
    place: placeOf(target),
    target: address,
    // The message that went out has used up the answer; otherwise the next text would answer the
    // same message again.
    onSent: () => props.onClearReply?.(),
  };
  const creation = useCreation({ ...besides, chatId: target.chatId });
  // While there is a strip, the text row is hidden but stays mounted. `recorders.button`, when
  // there is one, takes the place of the send button.
  const recorders = useRecorders({
    ...besides,
    isWriting: !isBlank || isEditing,
    hasAttachments,
    // Wrapped because `writeOn` is declared further down and can't be read yet while this object
    // is built.
    onDone: () => writeOn(),
  });
  // Needs all three: with the right to schedule, a blank text and one photo this is true; with the
  // same photo during an edit it is false.
  const scheduling = useScheduling(caps.canSchedule && hasContent && !isEditing, schedule);
  const botKeyboard = useBotKeyboard(target);
  // The hook above runs in either case, as hooks must; only its result is dropped during an edit,
  // which removes both the toggle and the rows.
  const keyboard = isEditing ? null : botKeyboard;

  // When an edit and an answer are both set, Escape cancels the edit, and the answer isn't cleared
  // here.
  useEscape("edit", isEditing || isReplying, () =>
    isEditing ? cancelEdit() : props.onClearReply?.(),
  );
  const closeEmojiPanel = () => setEmojiOpen(false);
  useEscape("composerList", hasEmojiPanel, closeEmojiPanel);
  useHistoryLayer(hasEmojiPanel, closeEmojiPanel);
  // Taking the focus away lets a phone's keyboard go, so that it doesn't stand over the panel.
  // Emoji still reach the text through the ref.
  useEffect(() => {
    if (hasEmojiPanel) input.current?.blur();
  }, [hasEmojiPanel, input]);
  // Runs when the id changes, so choosing the same message twice in a row doesn't focus again. The
  // cleanup drops a frame that is still pending when the answer is changed or cleared.
  useEffect(() => {
    if (!replyToMessageId) return;
    const frame = requestAnimationFrame(() => input.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [replyToMessageId, input]);

  /** On to the words that go with a file. */
  const writeOn = () => {
    // With a coarse pointer, focusing would bring up the on-screen keyboard unasked.
    if (!isCoarsePointer()) input.current?.focus();
  };
  /** What stood over the text is gone: the next words belong to it, unless somebody went on elsewhere. */
  const backToText = (event: Event) => {
    keepNewFocus(event);
    // Prevented already means that the focus has been dealt with. On touch the event keeps its
    // default, and the text isn't focused.
    if (event.defaultPrevented || isCoarsePointer()) return;
    // Keeps the closing menu from placing the focus itself, which would compete with the next
    // line.
    event.preventDefault();
    input.current?.focus();
  };
  const addFiles = (files: readonly File[]) => {
    attachments.add(files);
    writeOn();
  };
  const insertEmoji = (emoji: string) => input.current?.insertText(emoji);

  return (
    <div ref={anchor} data-slot="composer">
      <form
        className="floating-island p-2"
        onSubmit={(event: FormEvent) => {
          // Otherwise the browser would submit the form itself and load a page. Enter in the text
          // calls `submit` directly.
          event.preventDefault();
          submit();
        }}
      >
        {(isEditing || isReplying) && (
          <ComposerBanner
            isEditing={isEditing}
            row={isEditing ? editingRow : replyRow}
            quote={quote}
            onClose={isEditing ? cancelEdit : () => props.onClearReply?.()}
          />
        )}
        {hasAttachments && (
          <div className="mb-2">
            <AttachmentStrip
              files={attachments.list.map(({ file }) => file)}
              asDocument={attachments.list.map(({ asDocument }) => asDocument)}
              onOpen={attachments.open}
              onRemove={attachments.remove}
              onToggleAsDocument={
                caps.canAttachPhotoVideo && caps.canAttachFile
                  ? attachments.toggleAsDocument
                  : undefined
              }
              onAdd={() => moreFiles.current?.click()}
            />
            <FileInput ref={moreFiles} onFiles={addFiles} />
          </div>
        )}
        <div className="flex items-end gap-0.5">
          {recorders.strip}
          {/* Keeps what it holds while a recording stands in its place. */}
          <div className={cn("flex min-w-0 flex-1 items-end gap-0.5", recorders.strip && "hidden")}>
            <AttachMenu
              caps={caps}
              onFiles={addFiles}
              more={creation.menuItems}
              onCloseAutoFocus={backToText}
            />
            <RichTextInput
              ref={input}
              className="min-w-0 flex-1 px-2 py-2.5 text-sm max-sm:py-2 max-sm:text-base"
              placeholder={translate(
                target.threadRootMsgId
                  ? "ulmera.middle.composer.placeholderTopic"
                  : "ulmera.middle.composer.placeholder",
              )}
              // The emoji stand where a phone's keyboard would, also when it is turned.
              inputMode={hasEmojiPanel || (isEmojiOpen && isCoarsePointer()) ? "none" : undefined}
              onPointerDown={() => hasEmojiPanel && setEmojiOpen(false)}
              onChange={writing.onChange}
              onEnter={submit}
              onPasteFiles={addFiles}
              onArrowUpEmpty={() =>
                !isEditing && !hasAttachments && (props.onEditLast?.() ?? false)
              }
              activeOption={pickers.activeOption}
              {...pickers.events}
            />
            {caps.canSchedule && <ScheduledButton {...target} />}
            {keyboard && <BotKeyboardToggle keyboard={keyboard} />}
            <EmojiPickerPopover
              anchor={anchor}
              inline={isCompact}
              open={isEmojiOpen}
              onOpenChange={setEmojiOpen}
              onEmojiSelect={insertEmoji}
              onCloseAutoFocus={backToText}
            >
              <IconButton
                icon={<Smile />}
                active={isEmojiOpen}
                aria-label={translate("ulmera.middle.composer.emoji")}
              />
            </EmojiPickerPopover>
          </div>
          {recorders.button || (
            <SendButton
              isEditing={isEditing}
              disabled={!hasContent && !isEditing}
              {...scheduling.handlers}
            />
          )}
        </div>
        {keyboard && <BotKeyboardRows keyboard={keyboard} />}
      </form>
      {hasEmojiPanel && <EmojiPanel onSelect={insertEmoji} />}
      {pickers.lists}
      <AttachmentEditor
        attachments={attachments}
        // The editor has the focus until it is gone.
        onSaved={() => requestAnimationFrame(writeOn)}
      />
      {recorders.overlay}
      {creation.dialogs}
      {scheduling.picker}
    </div>
  );
}
