import type { FormattedText, MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import type { RichTextInputHandle } from "@/composer/input/entry";
import { useValue } from "@/lib/store/hooks";
import { endsWithText, joinedTexts } from "@/schema/joined-texts";
import { formattedText } from "@/text/formatted-text";
import { isDialogOpen } from "@/ui/overlays/is-dialog-open";
import { isCoarsePointer } from "@/ui/pointer";
import { DraftWriter, type WritingPlace } from "./draft-writer";
import { isInChatOf, offerLostWords, withdrawLostWords } from "./lost-words";
import { contentKey, placeOf } from "./places";

const typingPauseMs = 5000;

/**
 * By the time the composer has loaded somebody may type in a search, or have opened a menu, which
 * closes when it loses the focus. A field that is going away takes nothing any more.
 */
const isBusyElsewhere = (): boolean =>
  isDialogOpen() || document.activeElement?.matches(":is(input, textarea):not([inert] *)") === true;

/** On a touch screen the keyboard would cover the chat that somebody only wants to read. */
const shouldFocusOnOpen = (isEditing: boolean): boolean =>
  isEditing || !(isCoarsePointer() || isBusyElsewhere());

/** Who writes one message after another isn't done so soon. */
const restMs = 2000;

/** Between two key presses; whoever rests for longer looks where they go on. */
const betweenKeysMs = 1000;
/** The input in which somebody wrote last, and when. */
let lastWritten: { by?: DraftWriter; atMs: number } = { atMs: 0 };

/** A chat and a thread beside it have an input each: the one that loads later must not take the words. */
const isWritingElsewhere = (writer: DraftWriter): boolean =>
  lastWritten.by !== writer &&
  Date.now() - lastWritten.atMs < betweenKeysMs &&
  document.activeElement?.matches("[contenteditable]") === true;

type Options = {
  place: WritingPlace;
  /** The message that is being edited, with its text. */
  edited?: { readonly msgId: bigint; readonly text?: FormattedText };
  /** Other content is in the input now. */
  onLoad: () => void;
};

export type Writing = ReturnType<typeof useWriting>;

/**
 * What stands in the input: fills it for each chat and each edited message, and keeps what is typed.
 * A key press draws the composer anew only when it begins or empties the text.
 */
export function useWriting({ place, edited, onLoad }: Options) {
  const client = ulmera();
  const { writtenTexts } = client;
  const isReady = useValue(writtenTexts.isReady);
  const input = useRef<RichTextInputHandle>(null);
  const [writer] = useState(() => new DraftWriter(client));
  const content = useRef(formattedText(""));
  const [isBlank, setBlank] = useState(true);
  const shownKey = useRef<string>(null);
  const typingToldAt = useRef(0);
  /** The input shows what was loaded, or nothing. */
  const isUntouched = useRef(true);
  /**
   * What came back while somebody writes, and is a part of their draft. In the input it would be sent
   * with the next Enter, so it waits until they have sent theirs and rest.
   */
  const behind = useRef<FormattedText>(undefined);
  const restTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const hold = (text: FormattedText) => {
    content.current = text;
    const isNowBlank = isBlankText(text);
    setBlank(isNowBlank);
    if (isNowBlank || !place.canDraft || Date.now() - typingToldAt.current <= typingPauseMs) return;
    typingToldAt.current = Date.now();
    void client.timeline.setTyping(place.timelineId);
  };

  const show = ({ text, entities }: FormattedText, isFocused: boolean) => {
    const shown = input.current?.setContent(text, entities, isFocused);
    if (shown) hold(formattedText(shown.text, shown.entities));
  };

  const key = contentKey(place, edited?.msgId);
  const change = (text: string, entities: MessageEntity[] = []) => {
    const written = formattedText(text, entities);
    isUntouched.current = false;
    hold(written);
    lastWritten = { by: writer, atMs: Date.now() };
    if (edited) writtenTexts.set(key, written);
    else save(written);
  };

  const save = (written: FormattedText) => {
    writer.changed(behind.current ? joinedTexts(written, behind.current) : written, place);
    showBehindAtRest();
  };

  const showBehindAtRest = () => {
    clearTimeout(restTimer.current);
    if (!behind.current || !isBlankText(content.current)) return;
    restTimer.current = setTimeout(() => {
      show(behind.current ?? formattedText(""), false);
      behind.current = undefined;
      isUntouched.current = true;
    }, restMs);
  };

  /** What was written for this place and isn't sent. */
  const unsent = (): FormattedText =>
    writtenTexts.get(placeOf(place)) ??
    (place.canDraft ? client.stores.drafts.get(place.timelineId)?.text : undefined) ??
    formattedText("");

  // biome-ignore lint/correctness/useExhaustiveDependencies: only other content is loaded anew
  useLayoutEffect(() => {
    if (!isReady) return;
    const isFocused = shouldFocusOnOpen(edited !== undefined) && !isWritingElsewhere(writer);
    // Who left in the middle of an edit goes on with it.
    const begun = () => writtenTexts.get(key) ?? edited?.text ?? formattedText("");
    show(edited ? begun() : unsent(), isFocused);
    const left = edited ? undefined : writtenTexts.get(placeOf(place));
    // Another tab was closed before it could save its draft.
    if (left && place.canDraft) writer.changed(left, place);
    withdrawLostWords(place);
    shownKey.current = key;
    isUntouched.current = true;
    behind.current = undefined;
    onLoad();
    const focus = () => {
      if (shouldFocusOnOpen(edited !== undefined) && !isWritingElsewhere(writer)) {
        input.current?.focus();
      }
    };
    const frame = isFocused ? requestAnimationFrame(focus) : 0;
    const wasIn = isInChatOf(client, place.timelineId);
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(restTimer.current);
      shownKey.current = null;
      // Who opened the chat while the client started was in it, or has nothing here.
      const isLost = wasIn !== false && isInChatOf(client, place.timelineId) === false;
      if (isLost && !edited && !isBlankText(content.current)) {
        writer.keep(content.current, place);
        offerLostWords(content.current, place);
      }
      writer.leave();
    };
  }, [key, isReady]);

  const followDraft = useEffectEvent(() => {
    // A draft goes with its chat. What it said is still to be offered.
    if (isInChatOf(client, place.timelineId) === false) return;
    const text = unsent();
    if (!isUntouched.current || behind.current) return;
    if (text.text !== content.current.text) show(text, false);
  });
  const isFollowing = isReady && place.canDraft && !edited;
  // What is begun on another device comes into an input where nobody writes. Whoever didn't see it
  // would send something else from there, and with that take the draft away.
  useEffect(() => {
    if (!isFollowing) return;
    return client.stores.drafts.listenKey(place.timelineId, followDraft);
  }, [client, place.timelineId, isFollowing]);

  const takeBack = useEffectEvent((text: FormattedText) => {
    const left = writtenTexts.get(placeOf(place));
    const hasJustSent = left !== undefined && isBlankText(left) && isBlankText(content.current);
    // Where nobody writes, the draft shows.
    if ((isUntouched.current && !hasJustSent) || endsWithText(content.current, text)) return;
    behind.current = joinedTexts(behind.current, text);
    save(content.current);
  });
  // The draft has them. Whoever writes here would save another one over it.
  useEffect(() => {
    if (!isFollowing) return;
    const { returnedWords } = client.stores;
    const known = new Set(returnedWords.keys());
    return returnedWords.listen(() => {
      for (const [id, { timelineId, text }] of [...returnedWords.entries()]) {
        if (!known.has(id) && timelineId === place.timelineId) takeBack(text);
        known.add(id);
      }
    });
  }, [client, place.timelineId, isFollowing]);

  return {
    input,
    isBlank,
    onChange: change,
    read: () => content.current,
    /** The text is sent: `isStored` says when it is safe, or that it couldn't be. */
    clear(isStored: Promise<boolean>) {
      input.current?.clear();
      isUntouched.current = true;
      hold(formattedText(""));
      void writer.sent(place, isStored, behind.current);
      showBehindAtRest();
    },
    /** Nothing is being written for the chat or thread itself. */
    isFree: () => shownKey.current === placeOf(place) && isBlankText(content.current),
    /** What has been changed in the edited message. */
    keptEdit: () => writtenTexts.get(key),
    /** The edit is given up, or saved with this text: what was changed since then stays. */
    endEdit: (saved?: FormattedText) => writtenTexts.forget(key, saved),
    /** A message that couldn't be sent: its text comes back unless something else was written. */
    giveBack(text: FormattedText) {
      if (!behind.current && !isBlankText(unsent())) return;
      save(text);
      isUntouched.current = false;
      if (shownKey.current === placeOf(place)) show(text, false);
    },
  };
}

const isBlankText = ({ text }: FormattedText) => text.trim() === "";
