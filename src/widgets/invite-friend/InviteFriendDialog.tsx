/*
 * Shows one dialog with two panels in turn: the form, and after it the result of the invitation.
 * The form hands its result to `setSent`, and from then on both the hero and the panel below
 * follow `sent`, the old panel folding away as the new one unfolds. Whether the dialog is open is
 * the caller's state, so Done only asks for closing through `onOpenChange`.
 */
import { AnimatePresence, motion } from "motion/react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { isCoarsePointer } from "@/ui/pointer";
import { InviteForm } from "./InviteForm";
import { InviteHero } from "./InviteHero";
import { InviteSent, type SentInvite } from "./InviteSent";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

const folded = { height: 0, opacity: 0 };

/** Invites somebody who has no account yet, and then shows the link to share. */
export function InviteFriendDialog({ open, onOpenChange }: Props) {
  const t = useTranslate();
  const [sent, setSent] = useState<SentInvite | null>(null);
  /** Each opening begins with an empty form. */
  const [opening, setOpening] = useState({ open, count: 0 });
  // Setting state while rendering makes React render again before anything is painted, so an old
  // result doesn't flash up on reopening. The comparison ends the repetition. Only openings are
  // counted: from closed at 0, opening gives 1, closing leaves 1, the next opening gives 2, and
  // the new key mounts a new form.
  if (open !== opening.open) {
    setOpening({ open, count: opening.count + Number(open) });
    // Closing leaves the result in place, so the panel doesn't turn back into the form at that
    // moment.
    if (open) setSent(null);
  }
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent
        fullscreen
        pageHero
        // Phones would bring up their keyboard over the half of the page.
        shouldFocusContent={isCoarsePointer()}
        className="gap-0 overflow-y-auto sm:max-w-110 sm:p-0"
        sheetClassName="p-0 gap-0"
      >
        <DialogTitle className="sr-only">{t("ulmera.invite.title")}</DialogTitle>
        <InviteHero isSent={sent !== null} />
        <AnimatePresence initial={false} mode="popLayout">
          <motion.div
            key={sent ? "sent" : `form ${opening.count}`}
            initial={folded}
            animate={{ height: "auto", opacity: 1 }}
            exit={folded}
            transition={{ duration: 0.3 }}
            className="px-6 pb-[max(1.5rem,var(--safe-bottom))]"
          >
            {sent ? (
              <InviteSent {...sent} onDone={() => onOpenChange(false)} />
            ) : (
              <InviteForm onSent={setSent} />
            )}
          </motion.div>
        </AnimatePresence>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
