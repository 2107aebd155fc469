import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import type { UlmeraClient } from "@/client/current-client";
import { formattedText } from "@/text/formatted-text";
import { placeOf, type TextPlace } from "./places";

const saveAfterMs = 600;

/** Where a text is written, and whether the user's other devices get it as a draft. */
export type WritingPlace = TextPlace & {
  readonly canDraft: boolean;
  readonly replyToMsgId?: bigint;
};

type Client = Pick<UlmeraClient, "timeline" | "writtenTexts">;

/** Gives the text to the service as a draft, or takes the draft back; then this device forgets it. */
export async function saveDraft(
  { timeline, writtenTexts }: Client,
  text: FormattedText,
  place: WritingPlace,
): Promise<void> {
  const { timelineId, canDraft, replyToMsgId } = place;
  const isBlank = text.text.trim() === "";
  if (!canDraft && !isBlank) return;
  const save = () =>
    isBlank ? timeline.clearDraft(timelineId) : timeline.setDraft(timelineId, text, replyToMsgId);
  // What isn't safe yet stays here, and is saved with the next change or at the next start.
  const isSafe = !canDraft || (await save().catch(() => false));
  if (isSafe) writtenTexts.forget(placeOf(place), text);
}

/**
 * Keeps what is being written. Every change is on this device at once; the service gets a draft when
 * the writer pauses, leaves, or has deleted everything.
 */
export class DraftWriter {
  readonly #client: Client;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #waiting: (() => Promise<void>) | null = null;

  constructor(client: Client) {
    this.#client = client;
  }

  changed(text: FormattedText, place: WritingPlace): void {
    this.#client.writtenTexts.set(placeOf(place), text);
    clearTimeout(this.#timer);
    this.#waiting = () => saveDraft(this.#client, text, place);
    if (text.text.trim() === "") this.leave();
    else this.#timer = setTimeout(() => this.leave(), saveAfterMs);
  }

  /**
   * The text was sent, and the rest stands there now. Until the message is stored, the page may close:
   * then the text must be left.
   */
  async sent(
    place: WritingPlace,
    isStored: Promise<boolean>,
    rest = formattedText(""),
  ): Promise<void> {
    clearTimeout(this.#timer);
    this.#waiting = null;
    const { writtenTexts } = this.#client;
    writtenTexts.set(placeOf(place), rest, isStored);
    // What was written meanwhile is the draft now, or will be.
    const isOver = (await isStored) && writtenTexts.get(placeOf(place)) === rest;
    if (isOver) await saveDraft(this.#client, rest, place);
  }

  /** The chat is gone, and the service keeps no draft for it: the text waits here for a return. */
  keep({ text, entities }: FormattedText, place: WritingPlace): void {
    clearTimeout(this.#timer);
    this.#waiting = null;
    // Another object than the one that a draft on its way to the service would let go of.
    this.#client.writtenTexts.set(placeOf(place), formattedText(text, entities));
  }

  /** Something else is written now, or nothing: the draft doesn't wait any longer. */
  leave(): void {
    const save = this.#waiting;
    clearTimeout(this.#timer);
    this.#waiting = null;
    void save?.();
  }
}
