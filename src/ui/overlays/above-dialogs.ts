/**
 * Toasts and a floating call lie above dialogs: a press on them isn't one beside the dialog, which
 * must not close it. Whatever else floats there says so with `data-above-dialogs`.
 */
export function keepOpenForAbove(event: Event): void {
  const pressed = event.target as Element | null;
  if (pressed?.closest("[data-sonner-toaster], [data-above-dialogs]")) event.preventDefault();
}
