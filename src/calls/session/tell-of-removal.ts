import { toast } from "sonner";
import type { CallSession } from "@/derived/calls/call-session";
import { translate } from "@/i18n/i18n";
import { isLossTold } from "@/shell/notifications/tell-of-loss";

/** The news of a lost chat come over another line. */
const chatNewsMs = 300;

/** Says that somebody took the user out of a call. Whoever lost its chat as well hears only of that. */
export function tellOfRemoval({ chatId }: Pick<CallSession, "chatId">): void {
  setTimeout(() => {
    if (chatId === null || !isLossTold(chatId)) toast(translate("ulmera.calls.moderation.kicked"));
  }, chatNewsMs);
}
