import { Check, X } from "lucide-react";
import { Dialog } from "radix-ui";
import type { ComponentProps, KeyboardEvent, ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { useUnsavedWork } from "@/lib/unsaved-work";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { useEscape } from "@/ui/history/escape";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { keepOpenForAbove } from "@/ui/overlays/above-dialogs";
import { returnFocus } from "@/ui/overlays/focus-trail";
import { OverlayLayer, useOverlayLevel } from "@/ui/overlays/overlay-level";
import { resolvedTheme } from "@/ui/theme/theme";
import { THEMES } from "@/ui/theme/themes";

type Props = {
  /** Names the editor for who can't see it. */
  title: string;
  isBusy: boolean;
  /** Nothing cancels for now. */
  isLocked?: boolean;
  /** Stands in the middle of the upper bar. */
  middle?: ReactNode;
  onCancel: () => void;
  onDone: () => void;
  children: ReactNode;
};

/** A full-screen editor above everything else. Back, Escape and a press beside it cancel. */
export function EditorFrame({ title, isLocked = false, onCancel, ...props }: Props) {
  const level = useOverlayLevel("editor");
  const cancel = () => {
    if (!isLocked) onCancel();
  };
  useHistoryLayer(true, cancel, "editor");
  useUnsavedWork(true);
  return (
    <Dialog.Root open onOpenChange={cancel}>
      <Dialog.Portal>
        <Dialog.Overlay
          style={{ zIndex: level }}
          className="fixed inset-0 top-(--titlebar-h) bg-overlay/70 transition-opacity duration-150 starting:opacity-0"
        />
        <Dialog.Content
          asChild
          aria-describedby={undefined}
          onInteractOutside={keepOpenForAbove}
          onOpenAutoFocus={(event) => {
            event.preventDefault();
            (event.currentTarget as HTMLElement).focus();
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault();
            returnFocus(event.currentTarget as Element);
          }}
          onKeyDown={wrapFocus}
          // React hands events on to whatever opened the editor.
          onClick={(event) => event.stopPropagation()}
          onContextMenu={(event) => event.stopPropagation()}
        >
          <EditorPanel
            level={level}
            title={title}
            isLocked={isLocked}
            onCancel={cancel}
            {...props}
          />
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** From the panel itself, which has the focus at first, Shift+Tab goes to the last control. */
function wrapFocus(event: KeyboardEvent<HTMLElement>) {
  const panel = event.currentTarget;
  if (event.key !== "Tab" || !event.shiftKey || event.target !== panel) return;
  event.preventDefault();
  [...panel.querySelectorAll<HTMLElement>("button:enabled, [tabindex='0']")].at(-1)?.focus();
}

type PanelProps = Props & { level: number } & Omit<ComponentProps<"div">, keyof Props>;

function EditorPanel({
  level,
  title,
  isBusy,
  isLocked,
  middle,
  onCancel,
  onDone,
  children,
  style,
  ...props
}: PanelProps) {
  const translate = useTranslate();
  const isDark = THEMES[useValue(resolvedTheme)].dark;
  useEscape("editor", true, onCancel);
  return (
    <div
      {...props}
      data-slot="image-editor"
      style={{ ...style, zIndex: level }}
      className={cn(
        // Colours are judged on a dark ground.
        !isDark && THEMES.ulmera.className,
        "fixed inset-0 top-(--titlebar-h) m-auto flex flex-col overflow-hidden bg-popover text-popover-foreground outline-hidden max-sm:pt-(--safe-top)",
        "sm:h-[min(720px,92vh)] sm:w-[min(940px,95vw)] sm:rounded-stage sm:shadow-dialog",
        "transition-[opacity,scale] duration-180 ease-strip starting:scale-96 starting:opacity-0",
      )}
    >
      <OverlayLayer level={level}>
        <Dialog.Title className="sr-only">{title}</Dialog.Title>
        <header className="grid h-14 shrink-0 grid-cols-[1fr_auto_1fr] items-center gap-2 px-3">
          <Button
            variant="ghost"
            disabled={isLocked}
            className="justify-self-start"
            onClick={onCancel}
          >
            <X />
            {/* Beside something else a phone has no room for the word. */}
            <span className={cn(middle && "max-sm:sr-only")}>
              {translate("ulmera.common.actions.cancel")}
            </span>
          </Button>
          <div>{middle}</div>
          <Button disabled={isBusy} className="justify-self-end" onClick={onDone}>
            <Check />
            {translate("ulmera.common.actions.done")}
          </Button>
        </header>
        {children}
      </OverlayLayer>
    </div>
  );
}

/** The bar at the bottom of an editor. Always two rows high: other tools mustn't move the picture. */
export function EditorTools({ className, ...props }: ComponentProps<"div">) {
  return (
    <footer className="shrink-0 p-3 pb-[calc(0.75rem+var(--safe-bottom))] sm:pb-3">
      <div className={cn("flex min-h-20 flex-col gap-2", className)} {...props} />
    </footer>
  );
}
