import { createContext, useContext, useEffect, useEffectEvent } from "react";
import { countOpenOverlays } from "../overlays/is-dialog-open";

/**
 * What Escape leaves, from the bottom up. From "call" on the numbers are those of the stacking
 * levels, because an overlay opened from inside an editor lies above the editor.
 */
export const escapeLevels = {
  chat: 1,
  rightPanel: 2,
  /** What was found stays beside what was opened of it. */
  search: 3,
  selection: 4,
  edit: 5,
  composerList: 6,
  /** A field that uses Escape itself, such as one that is opened for a new item. */
  field: 7,
  /** The call over the whole app: what lies below it stays as it is. */
  call: 30,
  popup: 50,
  recorder: 118,
  editor: 120,
} as const;

export type EscapeLevel = keyof typeof escapeLevels;

type Entry = { level: number; onEscape: (() => void) | "primitive" };

const entries: Entry[] = [];

/** The highest entry; among equals the one that came last. */
const topEntry = () =>
  entries.reduce<Entry | undefined>(
    (top, entry) => (top && top.level > entry.level ? top : entry),
    undefined,
  );

/** Some overlay is closed already and only fades away: it would still take the key. */
const isFading = (): boolean =>
  countOpenOverlays() < entries.filter(({ onEscape }) => onEscape === "primitive").length;

const longestFadeMs = 300;

/** Gives the key to what lies below as soon as the overlay is gone. */
function pressWhenGone(start = performance.now()): void {
  requestAnimationFrame(() => {
    if (isFading() && performance.now() < start + longestFadeMs) return pressWhenGone(start);
    const init = { key: "Escape", code: "Escape", bubbles: true, cancelable: true };
    const again = new KeyboardEvent("keydown", init);
    putOff.add(again);
    (document.activeElement ?? document.body).dispatchEvent(again);
  });
}

/** Presses that have waited once. */
const putOff = new WeakSet<KeyboardEvent>();

function handleKey(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.isComposing) return;
  const top = topEntry();
  if (!top) return;
  const isNew = !event.repeat && !putOff.has(event);
  if (isNew && top.onEscape === "primitive" && isFading()) {
    event.preventDefault();
    event.stopImmediatePropagation();
    pressWhenGone();
    return;
  }
  // A key held down closes one layer, not all of them.
  if (!event.repeat && top.onEscape === "primitive") return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat && top.onEscape !== "primitive") top.onEscape();
}

// On the window and while capturing: before the dialogs' own listener on the document.
if (typeof window !== "undefined") window.addEventListener("keydown", handleKey, true);

function addEntry(entry: Entry): () => void {
  entries.push(entry);
  return () => {
    entries.splice(entries.indexOf(entry), 1);
  };
}

/** True inside of the call over the app: what belongs to the call's chat lies above the call. */
export const IsInCallContext = createContext(false);

/** While active, Escape calls `onEscape` unless something lies above; nobody else gets the key. */
export function useEscape(level: EscapeLevel, isActive: boolean, onEscape: () => void): void {
  const handle = useEffectEvent(onEscape);
  const isRaised = useContext(IsInCallContext) && escapeLevels[level] < escapeLevels.call;
  const height = escapeLevels[level] + (isRaised ? escapeLevels.call : 0);
  useEffect(() => {
    if (isActive) return addEntry({ level: height, onEscape: () => handle() });
  }, [height, isActive]);
}

/** For overlays whose primitive listens to Escape itself: whatever lies below doesn't get the key. */
export function useEscapeOfPrimitive(level: number): void {
  useEffect(() => addEntry({ level, onEscape: "primitive" }), [level]);
}
