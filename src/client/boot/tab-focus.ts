import type { SyncEngine } from "../sync/sync-engine";

/** What the screens of a tab show. */
export type TabFocus = {
  readonly chatIds: readonly string[];
  /** By the source of the interest: the people whose presence it needs. */
  readonly interests: ReadonlyMap<string, readonly string[]>;
};

export const NO_FOCUS: TabFocus = { chatIds: [], interests: new Map() };

/** Knows what this tab shows, and tells it to the master. */
export class OwnFocus {
  readonly #tellMaster: (focus: TabFocus) => void;
  #focus = NO_FOCUS;

  constructor(tellMaster: (focus: TabFocus) => void) {
    this.#tellMaster = tellMaster;
  }

  show(chatId: string): void {
    this.#set({ ...this.#focus, chatIds: [...this.#focus.chatIds, chatId] });
  }

  /** Ends one `show`. */
  hide(chatId: string): void {
    const { chatIds } = this.#focus;
    const place = chatIds.indexOf(chatId);
    if (place >= 0) this.#set({ ...this.#focus, chatIds: chatIds.toSpliced(place, 1) });
  }

  setInterest(source: string, userIds: readonly string[]): void {
    const interests = new Map(this.#focus.interests).set(source, userIds);
    this.#set({ ...this.#focus, interests });
  }

  /** Every master has to hear it once. */
  tell(): void {
    this.#tellMaster(this.#focus);
  }

  #set(focus: TabFocus): void {
    this.#focus = focus;
    this.tell();
  }
}

/** Lets the engine know what all tabs show. Each tab's last word counts, however often it comes. */
export class FocusOfTabs {
  readonly #engine: Pick<SyncEngine, "showChat" | "hideChat" | "setPresenceInterest">;
  readonly #tabs = new Map<string, TabFocus>();

  constructor(engine: SyncEngine) {
    this.#engine = engine;
  }

  set(tabId: string, focus: TabFocus): void {
    const before = this.#tabs.get(tabId) ?? NO_FOCUS;
    this.#tabs.set(tabId, focus);
    for (const chatId of focus.chatIds) this.#engine.showChat(chatId);
    for (const chatId of before.chatIds) this.#engine.hideChat(chatId);
    for (const source of new Set([...before.interests.keys(), ...focus.interests.keys()])) {
      const userIds = focus.interests.get(source) ?? [];
      this.#engine.setPresenceInterest(`${tabId} ${source}`, userIds);
    }
  }
}
