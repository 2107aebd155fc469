import { toast } from "sonner";
import { failedReasonOf } from "@/client/errors/failed-reason";
import type { ClientNotice, Notify } from "@/client/work/notices";
import { translate } from "@/i18n/i18n";

function noticeText(notice: ClientNotice): string | null {
  switch (notice.kind) {
    case "messageRejected": {
      const reason = failedReasonOf(notice.error);
      return reason && translate(reason.key, reason.values);
    }
    case "sessionEnded": {
      const isRevoked = notice.reason === "revoked";
      return translate(isRevoked ? "ulmera.auth.sessionRevoked" : "ulmera.auth.sessionExpired");
    }
    default:
      return null;
  }
}

/** Shows what the client has to tell the user, wherever he is in the app. */
export const notify: Notify = (notice) => {
  const text = noticeText(notice);
  if (text) toast.error(text);
};
