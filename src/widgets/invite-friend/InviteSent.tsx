/*
 * Shows the address that was invited and its link, with a button that copies the link. It takes
 * the focus when it appears. A successful copy changes the button's icon and label for two
 * seconds; the effect on `isCopied` changes them back.
 */
import { Check, Copy } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { copyText } from "@/ui/copy-text";

export type SentInvite = { readonly email: string; readonly link: string };

const copiedMs = 2000;

/** The mail is on its way, and the link can be shared by hand. */
export function InviteSent({ email, link, onDone }: SentInvite & { onDone: () => void }) {
  const t = useTranslate();
  const view = useRef<HTMLDivElement>(null);
  const [isCopied, setCopied] = useState(false);
  // The field or button that had the focus leaves with the form, so the focus is moved here.
  // `tabIndex={-1}` lets a script focus the block without making it a stop for Tab, and
  // `preventScroll` keeps the dialog from jumping while the panel unfolds.
  useEffect(() => view.current?.focus({ preventScroll: true }), []);
  // Runs only when `isCopied` changes: a second press within the two seconds doesn't prolong them,
  // and a copy that gives false starts no timer. The cleanup drops the timer when the panel goes
  // away first.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [isCopied]);
  return (
    <div ref={view} tabIndex={-1} className="text-sm outline-hidden">
      <div className="text-center">
        <p className="font-semibold">{t("ulmera.invite.successTitle")}</p>
        <p className="text-muted-foreground text-xs [overflow-wrap:anywhere]">
          {t("ulmera.invite.successTo", { email })}
        </p>
      </div>
      <div className="mt-4 mb-2 rounded-xl bg-tint-hover px-3.5 py-2.5">
        <p className="font-semibold text-muted-foreground text-xs">
          {t("ulmera.invite.linkTitle")}
        </p>
        <p className="select-text font-mono text-[0.8125rem] [overflow-wrap:anywhere]">{link}</p>
      </div>
      <p className="text-muted-foreground text-xs [overflow-wrap:anywhere]">
        {t("ulmera.invite.linkHint", { email })}
      </p>
      <div className="mt-5 flex justify-end gap-2">
        <Button variant="secondary" onClick={async () => setCopied(await copyText(link))}>
          {isCopied ? <Check /> : <Copy />}
          {t(isCopied ? "ulmera.invite.copied" : "ulmera.invite.copy")}
        </Button>
        <Button onClick={onDone}>{t("ulmera.invite.done")}</Button>
      </div>
    </div>
  );
}
