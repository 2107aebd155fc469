/** A press on a toast isn't a press beside the dialog: it must not close it. */
export function keepOpenForToasts(event: Event): void {
  if ((event.target as Element | null)?.closest("[data-sonner-toaster]")) event.preventDefault();
}
