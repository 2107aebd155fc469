/*
 * Tests how files are picked, which opening a submission may close, the minutes named after a rate
 * limit, and when the technical context goes along. The tests that send create a `TestClient`
 * first and then read the mocked `submit` calls.
 */
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { expect, test, vi } from "vitest";
import { TestClient } from "@/shell/testing/test-client";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { closeFeedbackDialog, feedbackDialogStore, openFeedbackDialog } from "./feedback-dialog";
import { withPicked } from "./screenshots";
import { feedbackErrorKey, submitFeedback } from "./submit-feedback";

const file = (type: string, size = 1) => new File([new Uint8Array(size)], "a", { type });
const [image, pdf] = [file("image/png"), file("application/pdf")];
const limit = 10 * 1024 * 1024;

// In the third row two are there already, so only the image is considered and the PDF behind it
// raises no problem. The last two rows stand on either side of the size limit: exactly 10 MiB
// passes, one byte more is refused.
test.each([
  { there: 0, picked: [image, image, image, image], after: 3 },
  { there: 0, picked: [image, pdf], after: 0, problem: "fileType" },
  { there: 2, picked: [image, pdf], after: 3 },
  { there: 1, picked: [file("image/png", limit)], after: 2 },
  { there: 1, picked: [file("image/png", limit + 1)], after: 1, problem: "fileSize" },
])("of $picked.length new files beside $there, $after remain", ({ there, picked, ...expected }) => {
  const before = withPicked([], Array(there).fill(image)).screenshots;
  const { screenshots, problem } = withPicked(before, picked);
  // A row without `problem` expects none, as the spread replaces the default only where the row
  // names one.
  expect({ after: screenshots.length, problem }).toEqual({ problem: undefined, ...expected });
});

test("what an earlier opening still sends doesn't close the next one", async () => {
  const client = new TestClient();
  // The first submission stays pending until `answer` is called, which leaves time to close the
  // dialog and open it again.
  let answer = () => {};
  client.feedback.submit.mockReturnValueOnce(
    new Promise<void>((resolve) => {
      answer = resolve;
    }),
  );
  const input = { category: FeedbackCategory.BUG, text: "", includeTechnical: true };

  openFeedbackDialog();
  const sending = submitFeedback({ ...input, screenshots: [] });
  closeFeedbackDialog();
  openFeedbackDialog();
  await vi.waitFor(() => expect(client.feedback.submit).toHaveBeenCalled());
  answer();
  await sending;
  // The submission began with opening 1 and the dialog now shows opening 2, so it stays open.
  expect(feedbackDialogStore.get().open).toBe(true);

  // This one begins with the opening on screen and therefore closes it.
  await submitFeedback({ ...input, screenshots: [] });
  expect(feedbackDialogStore.get().open).toBe(false);
});

// 61 seconds are a little over one minute and round up to 2; 10 seconds round up to 1.
test.each([
  [61, 2],
  [10, 1],
])("who may try again in %i seconds reads %i min", (retryAfterSeconds, minutes) => {
  const detail = { case: "rateLimit", value: { retryAfterSeconds } };
  const error = new UlmeraError(StatusCode.ResourceExhausted, "", { detail } as never);
  expect(feedbackErrorKey(error).params).toEqual({ minutes });
});

// Each "я" takes two bytes in UTF-8, so 40,000 of them exceed the limit of 65,536 bytes although
// the string has fewer characters than that.
test.each([
  ["what the app knows of itself goes along", true, "a", '{"state":"a"}'],
  ["more than the service takes stays here", true, "я".repeat(40_000), ""],
  ["nothing is told without telemetry", false, "a", ""],
])("%s", async (_, isActive, state, contextJson) => {
  const client = new TestClient();
  vi.spyOn(appTelemetry, "active").mockReturnValue(isActive);
  vi.spyOn(appTelemetry, "snapshot").mockReturnValue({ status: "ok", value: { state } as never });
  const input = { category: FeedbackCategory.IDEA, text: "", includeTechnical: true };
  await submitFeedback({ ...input, screenshots: [] });
  expect(client.feedback.submit.mock.lastCall).toMatchObject([{ contextJson }]);
});
