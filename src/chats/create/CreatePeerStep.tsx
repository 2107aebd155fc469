import { ArrowLeft } from "lucide-react";
import { useIsPresent } from "motion/react";
import { type FocusEvent, type ReactNode, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { useEscape } from "@/ui/history/escape";

type Props = { title: string; subtitle?: string; onBack: () => void; children: ReactNode };

/** The frame of every screen. Escape goes one back while the user is in it. */
export function CreatePeerStep({ title, subtitle, onBack, children }: Props) {
  const translate = useTranslate();
  const isPresent = useIsPresent();
  const [hasFocus, setHasFocus] = useState(false);
  const [wasPresent, setWasPresent] = useState(false);
  if (isPresent !== wasPresent) {
    setWasPresent(isPresent);
    // It only gets the focus once it has slid in, and is what Escape is for before that.
    setHasFocus(isPresent);
  }
  // It ends what the user is busy with, not the chat beside it.
  useEscape(hasFocus ? "field" : "search", isPresent, onBack);
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) =>
    setHasFocus(currentTarget.contains(relatedTarget));
  return (
    <section
      aria-label={title}
      // A click beside the fields stays in the screen.
      tabIndex={-1}
      onFocus={() => setHasFocus(true)}
      onBlur={leave}
      className="flex h-full flex-col outline-hidden"
    >
      <header className="flex h-16 shrink-0 items-center gap-2 px-3">
        <IconButton
          icon={<ArrowLeft />}
          title={translate("ulmera.common.actions.back")}
          onClick={onBack}
        />
        <div className="flex min-w-0 flex-1 flex-col">
          <h2 className="truncate font-bold font-title text-base tracking-tight">{title}</h2>
          {subtitle && <p className="truncate text-muted-foreground text-xs">{subtitle}</p>}
        </div>
      </header>
      {children}
    </section>
  );
}

/** What a screen ends with: its one button. */
export const StepFooter = ({ children }: { children: ReactNode }) => (
  <footer className="shrink-0 px-4 pt-3 pb-[max(1rem,var(--safe-bottom))]">{children}</footer>
);
