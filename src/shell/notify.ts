/*
 * Turns what the client reports into a toast. Published news has a toast of its own; other notices
 * become a translated error text, and one without a text shows nothing.
 */
import { toast } from "sonner";
import { failedReasonOf } from "@/client/errors/failed-reason";
import type { ClientNotice, Notify } from "@/client/tasks/notices";
import { translate } from "@/i18n/i18n";
import { showNewsToast } from "./notifications/news-toast";

function noticeText(notice: Exclude<ClientNotice, { kind: "newsPublished" }>): string | null {
  switch (notice.kind) {
    case "messageRejected": {
      // Without a reason the result is empty, and notify then stays silent about the rejected
      // message.
      const reason = failedReasonOf(notice.error);
      return reason && translate(reason.key, reason.values);
    }
    case "sessionEnded": {
      const isRevoked = notice.reason === "revoked";
      return translate(isRevoked ? "ulmera.auth.sessionRevoked" : "ulmera.auth.sessionExpired");
    }
  }
}

/** Shows what the client has to tell the user, wherever they are in the app. */
export const notify: Notify = (notice) => {
  if (notice.kind === "newsPublished") return showNewsToast(notice.post);
  const text = noticeText(notice);
  if (text) toast.error(text);
};
