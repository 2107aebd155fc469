import type { TableStore } from "@/lib/store/table-store";
import type { Unsubscribe } from "@/lib/store/value-store";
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

  setPresenceInterest(source: string, userIds: readonly string[]): void {
    const interests = new Map(this.#focus.interests).set(source, userIds);
    this.#set({ ...this.#focus, interests });
  }

  /** Every master has to hear it, as a sign that this tab is still there. */
  tell(): void {
    this.#set({ ...this.#focus });
  }

  #set(focus: TabFocus): void {
    this.#focus = focus;
    this.#tellMaster(focus);
  }
}

/** How long a new master waits for the word of a tab that the last one knew. */
const PATIENCE_MS = 10_000;

/**
 * Lets the engine know what all tabs show, until the function that it gives is called. All tabs have
 * the table: whoever becomes master must know what is on screen before anything can get lost.
 */
export function followTabFocus(
  focusOfTabs: TableStore<TabFocus>,
  engine: Pick<SyncEngine, "showChat" | "hideChat" | "setPresenceInterest">,
): Unsubscribe {
  const known = new Map<string, TabFocus>();
  const silent = new Set(focusOfTabs.keys());
  const tell = (tabId: string, focus: TabFocus) => {
    const before = known.get(tabId) ?? NO_FOCUS;
    known.set(tabId, focus);
    for (const chatId of focus.chatIds) engine.showChat(chatId);
    for (const chatId of before.chatIds) engine.hideChat(chatId);
    for (const source of new Set([...before.interests.keys(), ...focus.interests.keys()])) {
      engine.setPresenceInterest(`${tabId} ${source}`, focus.interests.get(source) ?? []);
    }
  };
  for (const [tabId, focus] of focusOfTabs.entries()) tell(tabId, focus);
  const stopListening = focusOfTabs.listen((tabId = "") => {
    silent.delete(tabId);
    tell(tabId, focusOfTabs.get(tabId) ?? NO_FOCUS);
  });
  const timer = setTimeout(() => {
    // These tabs are gone: one of them was the last master.
    for (const tabId of silent) focusOfTabs.delKey(tabId);
  }, PATIENCE_MS);
  return () => {
    clearTimeout(timer);
    stopListening();
    for (const tabId of known.keys()) tell(tabId, NO_FOCUS);
  };
}
