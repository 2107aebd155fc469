/** What a field is left or closed by. */
const endsWriting = new Set(["Enter", "Escape", "Tab"]);

export const isTextField = (element: Element): boolean =>
  element.matches("input:not([type=checkbox]):not([type=radio]), textarea, [contenteditable]");

let writtenIn: Element | null = null;
let isByPointer = false;
/** Where Enter went down. A button that gets the focus by that is not to be pressed by it as well. */
let enteredAt: EventTarget | null = null;

/**
 * The user's last act was to write there. When others take the field away, as with the right to write,
 * the words on their way go nowhere: a space among them would press the button in its place, and what
 * was meant for a thread would go into the chat beside it.
 */
export const isWritingIn = (element: Element | null): boolean =>
  element !== null && element === writtenIn;

/** The user's last act was a click or a touch, not a key. */
export const wasPointerUsed = (): boolean => isByPointer;

function noteKey({ key, repeat, target, altKey, ctrlKey, metaKey }: KeyboardEvent): void {
  isByPointer = false;
  if (key === "Enter" && !repeat) enteredAt = target;
  const isText = !(endsWriting.has(key) || altKey || ctrlKey || metaKey);
  writtenIn = isText && target instanceof HTMLElement && isTextField(target) ? target : null;
}

function notePointer({ target }: PointerEvent): void {
  isByPointer = true;
  if (!(target instanceof Node && writtenIn?.contains(target))) writtenIn = null;
}

function keepFromPressing(event: KeyboardEvent): void {
  const { key, target } = event;
  const isPress = key === "Enter" && target instanceof HTMLButtonElement;
  if (isPress && target !== enteredAt) event.preventDefault();
}

if (typeof document !== "undefined") {
  document.addEventListener("keydown", noteKey, true);
  document.addEventListener("pointerdown", notePointer, true);
  document.addEventListener("keypress", keepFromPressing, true);
}
