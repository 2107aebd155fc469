/*
 * Ties the feedback dialog to the rest of the app. The dialog loads lazily and is mounted above
 * the routes, two path links open it, and requests made through `openFeedback` are taken while a
 * client exists. Each way in ends at the store in `feedback-dialog`, whose `open` flag the mounted
 * dialog follows.
 */
import { Suspense } from "react";
import { clientAtom } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { addPathLinkAction } from "@/shell/links/run-path-link";
import { loadAhead } from "@/shell/load-ahead";
import { openFeedback } from "@/shell/requests/feedback";
import { feedbackCategoryOf } from "@/text/path-links";
import { closeFeedbackDialog, feedbackDialogStore, openFeedbackDialog } from "./feedback-dialog";

const Dialog = lazyDialog(async () => (await import("./FeedbackDialog")).FeedbackDialog);

const FeedbackMount = () => (
  <Suspense>
    <Dialog
      open={useValue(feedbackDialogStore).open}
      onOpenChange={(open) => !open && closeFeedbackDialog()}
    />
  </Suspense>
);

/** Only who is signed in can send it. */
function takeWhileSignedIn() {
  let end = () => {};
  const stopListening = clientAtom.subscribe((client) => {
    // The offer made for the previous client ends before another is made, so going straight from
    // one client to the next leaves no second taker behind.
    end();
    end = () => {};
    if (client) end = openFeedback.take(({ category }) => openFeedbackDialog(category));
    else closeFeedbackDialog();
  });
  return () => {
    stopListening();
    end();
  };
}

addPathLinkAction("feedback", () => openFeedbackDialog());
addPathLinkAction("feedback.category", ({ category = "" }) =>
  openFeedbackDialog(feedbackCategoryOf(category)),
);

export const brings: Brings = {
  aboveRoutes: [FeedbackMount],
  work: [loadAhead(Dialog)],
  offers: [takeWhileSignedIn],
};
