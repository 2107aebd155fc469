import { settingsBlob, updateSettingsBlob } from "@/derived/settings/settings-blob";
import type { KeyTail } from "@/i18n/keys";
import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { derived } from "@/lib/store/derived";
import { PersistedValue } from "@/lib/store/persisted-value";
import type { Readable } from "@/lib/store/value-store";

type HotkeyGroup = KeyTail<"ulmera.settings.hotkeys.groups.">;

export type HotkeyAction = {
  readonly id: string;
  readonly actionKey: KeyTail<"ulmera.settings.hotkeys.actions.">;
  readonly groupKey: HotkeyGroup;
  readonly defaultCombo: string;
};

/** Where two actions have the same keys, the first one is meant. */
export const HOTKEY_ACTIONS = [
  {
    id: "app.search",
    actionKey: "search",
    groupKey: "navigation",
    defaultCombo: "Ctrl+Shift+F",
  },
  { id: "chat.next", actionKey: "nextChat", groupKey: "navigation", defaultCombo: "ArrowDown" },
  { id: "chat.prev", actionKey: "prevChat", groupKey: "navigation", defaultCombo: "ArrowUp" },
  { id: "chat.open", actionKey: "openChat", groupKey: "navigation", defaultCombo: "Enter" },
  { id: "nav.back", actionKey: "back", groupKey: "navigation", defaultCombo: "Escape" },
  { id: "app.settings", actionKey: "settings", groupKey: "navigation", defaultCombo: "Ctrl+," },
  { id: "call.toggleMic", actionKey: "toggleMic", groupKey: "voice", defaultCombo: "Alt+M" },
] as const satisfies readonly HotkeyAction[];

export type HotkeyId = (typeof HOTKEY_ACTIONS)[number]["id"];

/** By action: the keys that the user chose instead. */
export type HotkeyOverrides = Readonly<Record<string, string>>;

const groupOrder: readonly HotkeyGroup[] = ["navigation", "voice"];

/** The actions as the settings list them. */
export const hotkeyGroups = (): { groupKey: HotkeyGroup; actions: readonly HotkeyAction[] }[] =>
  groupOrder
    .map((groupKey) => ({
      groupKey,
      actions: HOTKEY_ACTIONS.filter((action) => action.groupKey === groupKey),
    }))
    .filter(({ actions }) => actions.length > 0);

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "altKey" | "shiftKey" | "metaKey">;

const modifierKeys = ["Control", "Shift", "Alt", "Meta"];

function keyName({ key, code }: KeyPress): string {
  // By the place of the key, so that a combo is the same on every keyboard layout.
  const [, letterOrDigit] = /^(?:Key([A-Z])|Digit([0-9]))$/.exec(code)?.filter(Boolean) ?? [];
  if (letterOrDigit) return letterOrDigit;
  if (key === " ") return "Space";
  return key.length === 1 ? key.toUpperCase() : key;
}

/** "Ctrl+Shift+F"; null while only modifiers are held. */
export function comboFromKeyEvent(event: KeyPress): string | null {
  if (modifierKeys.includes(event.key)) return null;
  const modifiers = [
    event.ctrlKey && "Ctrl",
    event.altKey && "Alt",
    event.shiftKey && "Shift",
    event.metaKey && "Meta",
  ];
  return [...modifiers.filter(Boolean), keyName(event)].join("+");
}

export const hotkeyComboFor = (
  { id, defaultCombo }: HotkeyAction,
  overrides: HotkeyOverrides,
): string => overrides[id] ?? defaultCombo;

export function hotkeyComboForId(id: string, overrides: HotkeyOverrides): string | null {
  const action = HOTKEY_ACTIONS.find((candidate) => candidate.id === id);
  return action ? hotkeyComboFor(action, overrides) : null;
}

/** Reads what the settings page stored; whatever isn't a combo is left out. */
export function parseHotkeyOverrides(stored: unknown): HotkeyOverrides {
  const combos = Object.entries(isRecord(stored) ? stored : {});
  return Object.fromEntries(
    combos.filter((entry): entry is [string, string] => typeof entry[1] === "string"),
  );
}

/** The keys of this device alone; null while it shares those of the user's other ones. */
const ownOverrides = new PersistedValue<HotkeyOverrides | null>("ulmera:device-hotkeys", {
  parse(text) {
    const stored = parseJson(text) ?? null;
    return stored === null ? null : parseHotkeyOverrides(stored);
  },
  format: (overrides) => overrides && JSON.stringify(overrides),
});

export const areHotkeysShared: Readable<boolean> = derived(() => ownOverrides.get() === null);

/** What the user chose, here or on all their devices. */
export const hotkeyOverrides: Readable<HotkeyOverrides> = derived(
  () => ownOverrides.get() ?? parseHotkeyOverrides(settingsBlob.get().hotkeys),
);

/** Seen at once. Fails when the user's other devices can't learn of it. */
export async function changeHotkeys(
  change: (overrides: HotkeyOverrides) => HotkeyOverrides,
): Promise<void> {
  const own = ownOverrides.get();
  if (own) return ownOverrides.set(change(own));
  await updateSettingsBlob((blob) => ({
    ...blob,
    hotkeys: change(parseHotkeyOverrides(blob.hotkeys)),
  }));
}

/** Begins with the keys that this device has: sharing them gives them to the others too. */
export async function shareHotkeys(isShared: boolean): Promise<void> {
  const overrides = hotkeyOverrides.get();
  if (isShared) await updateSettingsBlob((blob) => ({ ...blob, hotkeys: overrides }));
  ownOverrides.set(isShared ? null : overrides);
}

/** What a key press means, among the actions that the caller offers. */
export function matchHotkey(
  event: KeyPress,
  overrides: HotkeyOverrides,
  accepts: (id: HotkeyId) => boolean = () => true,
): HotkeyId | null {
  const combo = comboFromKeyEvent(event);
  if (combo === null) return null;
  const action = HOTKEY_ACTIONS.find(
    (candidate) => accepts(candidate.id) && hotkeyComboFor(candidate, overrides) === combo,
  );
  return action?.id ?? null;
}

/** The user is writing there. */
export const isEditableTarget = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (/^(INPUT|TEXTAREA|SELECT)$/.test(target.tagName) || target.isContentEditable);

/** While the user writes, only Escape and the function keys mean anything else without a modifier. */
export const belongsToText = ({ target, key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  isEditableTarget(target) && !ctrlKey && !altKey && !metaKey && !/^(?:Escape|F\d+)$/.test(key);
