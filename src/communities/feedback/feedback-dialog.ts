/*
 * Holds whether the feedback dialog is open, for which category, and a number that grows with each
 * opening. Whoever sends a form notes the number first and asks `isOpeningShown` with it
 * afterwards.
 */
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { ValueStore } from "@/lib/store/value-store";

type FeedbackDialogState = {
  readonly open: boolean;
  readonly category: FeedbackCategory;
  /** Each opening has a form of its own; what an earlier one still sends must not touch it. */
  readonly opening: number;
};

export const feedbackDialogStore = new ValueStore<FeedbackDialogState>({
  open: false,
  category: FeedbackCategory.BUG,
  opening: 0,
});

export function openFeedbackDialog(category = FeedbackCategory.BUG): void {
  const { open, category: shown, opening } = feedbackDialogStore.get();
  // With BUG on screen, another request for BUG changes nothing, while one for IDEA counts as a
  // new opening.
  if (open && category === shown) return;
  feedbackDialogStore.set({ open: true, category, opening: opening + 1 });
}

export function closeFeedbackDialog(): void {
  const state = feedbackDialogStore.get();
  if (state.open) feedbackDialogStore.set({ ...state, open: false });
}

export function isOpeningShown(opening: number): boolean {
  const state = feedbackDialogStore.get();
  return state.open && state.opening === opening;
}
