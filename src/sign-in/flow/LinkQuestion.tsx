/*
 * Waits for a question in the `linkQuestion` store, shows it as a dialog and passes the outcome to
 * the question's `answer`. It draws nothing itself.
 */
import { useEffect } from "react";
import { useTranslate } from "@/i18n/i18n";
import { linkQuestion } from "@/identity/resume-flows";
import { useValue } from "@/lib/store/hooks";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";

/** Asks whoever is signed in before a link takes them into another account. */
export function LinkQuestion() {
  const translate = useTranslate();
  const confirm = useConfirm();
  const question = useValue(linkQuestion);
  useEffect(() => {
    if (!question) return;
    // Cleared before the dialog opens, so that a later run of the effect, say after `translate`
    // changes, finds nothing and does not ask twice.
    linkQuestion.set(null);
    const { current, linked, answer } = question;
    void confirm({
      title: translate("ulmera.flow.otherAccount.title"),
      description: translate("ulmera.flow.otherAccount.description", { current, linked }),
      confirmLabel: translate("ulmera.flow.otherAccount.confirm"),
      cancelLabel: translate("ulmera.flow.otherAccount.cancel"),
      destructive: false,
    }).then(answer);
  }, [question, confirm, translate]);
  return null;
}
