import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from "lucide-react";
import type { CSSProperties } from "react";
import { Toaster as Primitive, type ToasterProps } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { Spinner } from "@/ui/controls/Spinner";
import { resolvedTheme } from "@/ui/theme/theme";
import { THEMES } from "@/ui/theme/themes";

const icons = {
  success: <CircleCheck className="size-4 text-success-text" />,
  info: <Info className="size-4 text-muted-foreground" />,
  warning: <TriangleAlert className="size-4 text-warning-text" />,
  error: <CircleAlert className="size-4 text-destructive-text" />,
  loading: <Spinner className="text-muted-foreground" />,
  close: <X className="size-4" />,
};

// Toasts can be pressed while a dialog switches off the rest of the page.
const frame =
  "pointer-events-auto flex min-h-11 w-(--width) flex-wrap items-center gap-x-3 gap-y-1 rounded-xl bg-card px-3.5 py-2.5 font-sans text-card-foreground shadow-popup inset-ring-1 inset-ring-foreground/15 has-data-close-button:pr-11";

/** A toast whose content isn't a text but a card of its own looks as the card wants. */
const withoutFrame =
  "has-[[data-title]>*]:bg-transparent has-[[data-title]>*]:p-0 has-[[data-title]>*]:shadow-none has-[[data-title]>*]:inset-ring-0";

const classNames = {
  loader: "static! transform-none!",
  // Where the action leaves too little room for the text, it stands below it.
  content: "min-w-0 flex-[1_1_10rem]",
  title: "text-sm not-has-[>*]:font-semibold",
  description: "text-muted-foreground! text-xs",
  actionButton:
    "ml-auto shrink-0 rounded-sm font-semibold text-primary-text text-xs hover:underline",
  cancelButton: "shrink-0 rounded-sm font-semibold text-muted-foreground text-xs hover:underline",
  closeButton:
    "absolute top-2 right-2 grid size-7 place-items-center rounded-md bg-transparent! text-muted-foreground! hover:bg-tint-hover! hover:text-foreground!",
};

/** Shows the toasts; mounted once. They are raised with the functions of `sonner`. */
export function Toaster(props: ToasterProps) {
  const translate = useTranslate();
  const isDark = THEMES[useValue(resolvedTheme)].dark;
  return (
    <Primitive
      theme={isDark ? "dark" : "light"}
      visibleToasts={3}
      duration={4000}
      expand
      gap={8}
      icons={icons}
      containerAriaLabel={translate("ulmera.left.notifications.title")}
      toastOptions={{
        unstyled: true,
        className: `${frame} ${withoutFrame}`,
        classNames,
        closeButtonAriaLabel: translate("common.actions.close"),
      }}
      style={
        {
          "--width": "min(32rem, 100vw - 2rem)",
          zIndex: "var(--level-toast)",
        } as CSSProperties
      }
      {...props}
    />
  );
}
