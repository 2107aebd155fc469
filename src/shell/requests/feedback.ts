import type { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { createRequest } from "./request";

/** Asks the user what is wrong, or what they would like. */
export const openFeedback = createRequest<{ readonly category?: FeedbackCategory }>();
