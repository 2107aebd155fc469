import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import type { AuthLostReason } from "@/wire/interceptors/auth";
import type { UlmeraError } from "@/wire/ulmera-error";

/** What the user must hear of, wherever they are in the app. The client itself shows nothing. */
export type ClientNotice =
  /** `failedReasonOf` has the text. */
  | { kind: "messageRejected"; randomId: string; error: UlmeraError }
  /** Not by the user. */
  | { kind: "sessionEnded"; reason: AuthLostReason }
  | { kind: "newsPublished"; post: NewsPost };

export type Notify = (notice: ClientNotice) => void;
