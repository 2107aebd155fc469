/*
 * Draws the head of the dialog from a single flag: the glow, the colour of the badge and its icon
 * all change when `isSent` does, while the title stays. It keeps no state of its own. The count
 * below the title comes from `InvitesLeft`, which reads the store itself, so nothing has to be
 * passed down for it.
 */
import { PartyPopper, UserPlus } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { InvitesLeft } from "./InvitesLeft";

/** The light behind the head of the dialog. */
const glow = (isSent: boolean) =>
  isSent
    ? "bg-[radial-gradient(60%_90%_at_50%_0,hsl(var(--success)/0.45),transparent)]"
    : "bg-[radial-gradient(60%_90%_at_50%_0,hsl(var(--noise-a)/0.6),transparent),radial-gradient(40%_70%_at_74%_6%,hsl(var(--noise-b)/0.5),transparent)]";

export function InviteHero({ isSent }: { isSent: boolean }) {
  const t = useTranslate();
  // The key of the animated span changes along with the icon, from "false" to "true".
  // `AnimatePresence` therefore sees two elements, and the leaving one keeps the icon it was last
  // rendered with while it turns away.
  const Icon = isSent ? PartyPopper : UserPlus;
  return (
    <div
      className={cn(
        "flex shrink-0 flex-col items-center px-6 pt-8 pb-6 text-center in-data-sheet:pt-[calc(var(--page-header-h)+0.5rem)]",
        glow(isSent),
      )}
    >
      <span
        className={cn(
          "grid size-14 place-items-center rounded-2xl transition-colors duration-300",
          isSent ? "bg-success text-success-foreground" : "bg-primary text-primary-foreground",
        )}
      >
        <AnimatePresence initial={false} mode="popLayout">
          <motion.span
            key={String(isSent)}
            initial={{ rotate: -90, scale: 0.5, opacity: 0 }}
            animate={{ rotate: 0, scale: 1, opacity: 1 }}
            exit={{ rotate: 90, scale: 0.5, opacity: 0 }}
            transition={{ type: "spring", stiffness: 300, damping: 20 }}
          >
            <Icon aria-hidden="true" className="size-7" />
          </motion.span>
        </AnimatePresence>
      </span>
      <p className="mt-3.5 mb-1 font-bold font-title text-xl tracking-tight">
        {t("ulmera.invite.titleMain")}{" "}
        <span className="text-accent">{t("ulmera.invite.titleAccent")}</span>
      </p>
      <InvitesLeft />
    </div>
  );
}
