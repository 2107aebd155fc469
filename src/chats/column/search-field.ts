import { closeSearch, navigationState, setLeftContent } from "@/shell/navigation/navigation-state";
import { returnFocus } from "@/ui/overlays/focus-trail";
import { isCoarsePointer } from "@/ui/pointer";

let field: HTMLInputElement | null = null;

/** The search box, wherever it stands. */
export function holdSearchField(element: HTMLInputElement | null): void {
  field = element;
}

/** Shows the search and begins to type there. */
export function openSearch(): void {
  setLeftContent("search");
  // The box may only come with it.
  requestAnimationFrame(() => {
    field?.focus();
    // New words take the place of those that were looked for before.
    if (!isCoarsePointer()) field?.select();
  });
}

/** When the search is over, however it ended: else the next touch of the box wouldn't begin another. */
export const leaveSearchField = (): void => field?.blur();

/** Ends the search; whoever came from the chat beside it goes on there. */
export function escapeSearch(): void {
  closeSearch();
  const isFromChat = navigationState.get().selectedChatId !== null;
  if (field && isFromChat && !isCoarsePointer()) returnFocus(field);
}
