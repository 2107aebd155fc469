import { setLeftContent } from "@/shell/navigation/navigation-state";

let field: HTMLInputElement | null = null;

/** The search box, wherever it stands. */
export function holdSearchField(element: HTMLInputElement | null): void {
  field = element;
}

/** Shows the search and begins to type there. */
export function openSearch(): void {
  setLeftContent("search");
  // The box may only come with it.
  requestAnimationFrame(() => field?.focus());
}

/** When the search is over, however it ended: else the next touch of the box wouldn't begin another. */
export const leaveSearchField = (): void => field?.blur();
