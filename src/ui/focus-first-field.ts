import { isCoarsePointer } from "./pointer";

/** Begins to write in the first field, where that doesn't bring up a phone's keyboard. Nothing moves. */
export function focusFirstField(within: HTMLElement | null): void {
  if (isCoarsePointer()) return;
  const field = within?.querySelector<HTMLElement>(
    "input:not([type=file], [type=hidden]), textarea",
  );
  field?.focus({ preventScroll: true });
}
