import { type FormEventHandler, type ReactNode, useEffect, useId, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { BrandMark } from "@/ui/BrandMark";
import { cn } from "@/ui/cn";
import { Form } from "@/ui/controls/Form";
import { LanguageSwitch } from "@/ui/controls/LanguageSwitch";

type Props = {
  /** The product's name without one. */
  title?: string;
  subtitle?: ReactNode;
  /** What else helps here, in smaller type. */
  footnote?: ReactNode;
  /** Buttons and links below the content. */
  actions?: ReactNode;
  /** Makes content and actions one form. */
  onSubmit?: FormEventHandler<HTMLFormElement>;
  /** Styles of the card. */
  className?: string;
  children?: ReactNode;
};

/** The page around every screen of signing in: one card before the large mark. */
export function AuthPageShell({
  title,
  subtitle,
  footnote,
  actions,
  onSubmit,
  className,
  children,
}: Props) {
  const translate = useTranslate();
  const id = useId();
  const card = useRef<HTMLElement>(null);
  useEffect(() => {
    // The button that led here is gone. Without a field that takes the focus, reading starts here.
    if (document.activeElement === document.body) card.current?.focus({ preventScroll: true });
  }, []);

  const content = (
    <>
      {children && <div className="flex flex-col gap-2.5">{children}</div>}
      {actions && <div className="flex flex-col gap-3">{actions}</div>}
    </>
  );
  const column = "flex flex-col gap-5";
  return (
    <div className="relative h-(--app-h) overflow-clip bg-background">
      <BrandMark
        isBeam
        // Wide and slender: it embraces the card, in a tall window it shows below it.
        className="absolute top-[44%] left-1/2 size-[max(120vw,104vh)] -translate-1/2 opacity-13 portrait:top-[69%] [&_g]:[stroke-width:4.8]"
      />
      <div className="relative flex h-full flex-col overflow-y-auto overscroll-contain pt-[calc(var(--titlebar-h)+var(--safe-top))] pb-(--safe-bottom)">
        <LanguageSwitch className="self-end p-5" />
        <main
          ref={card}
          tabIndex={-1}
          aria-labelledby={`${id}-title ${id}-subtitle`}
          className={cn(
            "m-auto w-[calc(100%-1.5rem)] max-w-115 rounded-[28px] bg-island/94 px-5 pt-8 pb-7 shadow-dialog outline-hidden inset-ring-1 inset-ring-island-edge/70 sm:px-7.5 sm:pt-10",
            className,
          )}
        >
          <header className="mb-7 flex flex-col items-center text-balance text-center">
            <BrandMark isLandmark size={56} />
            <h1
              id={`${id}-title`}
              className="mt-4 font-bold font-title text-3xl tracking-[-0.03em]"
            >
              {title ?? translate("common.appName")}
            </h1>
            <p id={`${id}-subtitle`} className="mt-1 text-base text-muted-foreground">
              {subtitle}
            </p>
            {footnote && <p className="mt-2 text-muted-foreground text-xs">{footnote}</p>}
          </header>
          {onSubmit ? (
            <Form noValidate onSubmit={onSubmit} className={column}>
              {content}
            </Form>
          ) : (
            <div className={column}>{content}</div>
          )}
        </main>
        {/* As tall as the language switch: the card stands in the middle. */}
        <div className="h-4 shrink-0 sm:h-17" />
      </div>
    </div>
  );
}
