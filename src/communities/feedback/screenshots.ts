/**
 * Decides which files may go along as screenshots: images of at most 10 MiB each, and no more than
 * three. `screenshotProblem` judges one file, and `withPicked` applies it to a whole selection.
 */
export const FEEDBACK_SCREENSHOTS_MAX = 3;
const LARGEST_BYTES = 10 * 1024 * 1024;

export type ScreenshotProblem = "fileType" | "fileSize";

export class FeedbackFileError extends Error {
  override readonly name = "FeedbackFileError";

  constructor(readonly kind: ScreenshotProblem) {
    super(`feedback: screenshot ${kind}`);
  }
}

export function screenshotProblem({ type, size }: File): ScreenshotProblem | undefined {
  // The type is judged first, so a PDF that is also too large is reported as "fileType".
  if (!type.startsWith("image/")) return "fileType";
  return size > LARGEST_BYTES ? "fileSize" : undefined;
}

export const canAddScreenshot = (count: number): boolean => count < FEEDBACK_SCREENSHOTS_MAX;

export type Screenshot = { readonly id: string; readonly file: File };

type Picked = { screenshots: readonly Screenshot[]; problem?: ScreenshotProblem };

/** As many of the new files as there is room for, or none of them when one of these is no good. */
export function withPicked(screenshots: readonly Screenshot[], files: readonly File[]): Picked {
  // Files beyond the free places are dropped before the check, without a problem being reported.
  // `screenshots` must not exceed the maximum, since a negative end would make `slice` count from
  // the back.
  const considered = files.slice(0, FEEDBACK_SCREENSHOTS_MAX - screenshots.length);
  const problem = considered.map(screenshotProblem).find(Boolean);
  if (problem) return { screenshots, problem };
  const added = considered.map((file) => ({ id: crypto.randomUUID(), file }));
  return { screenshots: [...screenshots, ...added] };
}
