import { ulmera } from "@/client/current-client";
import { ValueStore } from "@/lib/store/value-store";
import { toastError } from "@/ui/overlays/toast-error";

type Status = { readonly emoji: string; readonly text: string };

const saveAfterMs = 600;

/** The user's own status while it is being written; saved by itself, soon after the last key. */
export class StatusDraft {
  readonly draft = new ValueStore<Status>({ emoji: "", text: "" });
  #timer: ReturnType<typeof setTimeout> | undefined;
  #savesUnderWay = 0;

  /** What is still to be saved stays: the record doesn't know it yet. */
  begin(status: Status): void {
    if (this.#timer === undefined && this.#savesUnderWay === 0) this.draft.set(status);
  }

  setText(text: string): void {
    this.draft.set({ ...this.draft.get(), text });
    this.stop();
    this.#timer = setTimeout(() => void this.#save(), saveAfterMs);
  }

  setEmoji(emoji: string): void {
    this.draft.set({ ...this.draft.get(), emoji });
    void this.#save();
  }

  /** Saves what was typed last, if it isn't yet. */
  flush(): void {
    if (this.#timer !== undefined) void this.#save();
  }

  /** What isn't saved yet never will be. */
  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  async #save(): Promise<void> {
    this.stop();
    const { emoji, text } = this.draft.get();
    this.#savesUnderWay++;
    try {
      await ulmera().users.setCustomStatus({
        emoji: emoji || undefined,
        text: text.trim() || undefined,
      });
    } catch (error) {
      toastError("ulmera.left.statusPopover.failed", error);
    }
    this.#savesUnderWay--;
  }
}
