/*
 * Sends a feedback: checks the screenshots, uploads them, adds the technical context where
 * allowed, submits it all and thanks the user. A failure on the way is thrown to the caller before
 * the toast, and the dialog stays as it is. `feedbackErrorKey` turns such an error into a text
 * key.
 */
import type { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import { toast } from "sonner";
import { ulmera } from "@/client/current-client";
import { type TextValues, translate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { uuidToString } from "@/schema/ids";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { StatusCode } from "@/wire/status-error";
import { UlmeraError } from "@/wire/ulmera-error";
import { closeFeedbackDialog, feedbackDialogStore, isOpeningShown } from "./feedback-dialog";
import { FEEDBACK_SCREENSHOTS_MAX, FeedbackFileError, screenshotProblem } from "./screenshots";

/**
 * The snapshot is asked to keep to this size, and its JSON is then measured against the larger
 * limit below.
 */
const ASKED_CONTEXT_BYTES = 60_000;
const LARGEST_CONTEXT_BYTES = 65_536;

export type FeedbackInput = {
  category: FeedbackCategory;
  text: string;
  includeTechnical: boolean;
  screenshots: readonly File[];
};

export const isTelemetryActive = (): boolean => appTelemetry.active();

/** What the app knows of its own state; empty when it can't be had or is too much. */
export function technicalContextJson(): string {
  const snapshot = appTelemetry.snapshot({ maxBytes: ASKED_CONTEXT_BYTES });
  if (snapshot?.status !== "ok") return "";
  try {
    const json = JSON.stringify(snapshot.value);
    // Counts UTF-8 bytes, because `json.length` would be too low for text outside ASCII.
    return new TextEncoder().encode(json).length <= LARGEST_CONTEXT_BYTES ? json : "";
  } catch {
    // Feedback without it is better than none.
    return "";
  }
}

function toFeedbackAttachment({ id, accessToken }: MediaFile) {
  const fileId = uuidToString(id);
  // Without an id the submission could not refer to the file, so the whole sending stops here.
  if (fileId === null) {
    throw new UlmeraError(StatusCode.Unknown, "feedback: uploaded file without id");
  }
  return { fileId, accessToken };
}

/** Sends it all, thanks the user and closes the dialog that it was written in. */
export async function submitFeedback(
  { category, text, includeTechnical, screenshots }: FeedbackInput,
  { signal }: { signal?: AbortSignal } = {},
): Promise<void> {
  // Read before anything is awaited: during the uploads the user may close the dialog and open
  // another, whose number would be the wrong one to compare with.
  const { opening } = feedbackDialogStore.get();
  const files = screenshots.slice(0, FEEDBACK_SCREENSHOTS_MAX);
  // All files are checked before the first upload, so one bad file stops the sending while nothing
  // has been uploaded yet.
  const problem = files.map(screenshotProblem).find(Boolean);
  if (problem) throw new FeedbackFileError(problem);
  const client = ulmera();
  const attachments = [];
  // One upload at a time keeps the attachments in the order of the files, and the first that fails
  // stops the rest.
  for (const file of files) {
    const upload = {
      blob: file,
      mime: file.type || "application/octet-stream",
      fileName: file.name,
    };
    attachments.push(toFeedbackAttachment(await client.media.upload(upload, { signal })));
  }
  const contextJson = includeTechnical && isTelemetryActive() ? technicalContextJson() : "";
  await client.feedback.submit({ category, text, contextJson, attachments });
  toast.success(translate("ulmera.app.feedback.sent"));
  // The toast comes in either case, but a form opened in the meantime stays open.
  if (isOpeningShown(opening)) closeFeedbackDialog();
}

/** What to tell the user when it couldn't be sent. */
export function feedbackErrorKey(error: unknown): { key: TextKey; params?: TextValues } {
  if (error instanceof FeedbackFileError)
    return { key: `ulmera.app.feedback.errors.${error.kind}` };
  const seconds = UlmeraError.from(error).retryAfterSeconds;
  if (seconds === null) return { key: "ulmera.app.feedback.errors.generic" };
  // Rounded up, so that nobody is told to come back too early: 61 seconds give 2 minutes. The
  // lower bound turns 0 seconds into 1 minute.
  const minutes = Math.max(1, Math.ceil(seconds / 60));
  return { key: "ulmera.app.feedback.errors.rateLimited", params: { minutes } };
}
