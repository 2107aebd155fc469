import { Slot } from "radix-ui";
import type { ComponentProps, MouseEvent } from "react";
import { cn } from "@/ui/cn";
import { Spinner } from "./Spinner";
import { focusRing } from "./styles";

const variants = {
  default: "bg-primary text-primary-foreground hover:bg-primary-hover active:bg-primary-active",
  secondary:
    "bg-secondary text-secondary-foreground hover:bg-[linear-gradient(var(--tint-hover)_0_0)] active:bg-[linear-gradient(var(--tint-pressed)_0_0)]",
  outline: "inset-ring-1 inset-ring-border-strong hover:bg-tint-hover active:bg-tint-pressed",
  ghost: "hover:bg-tint-hover active:bg-tint-pressed",
  destructive:
    "bg-destructive text-destructive-foreground hover:brightness-108 active:brightness-92",
  /** Joining and running calls. */
  success: "bg-success text-success-foreground hover:brightness-108 active:brightness-92",
  /** A choice that is on, like "Going". */
  soft: "bg-primary-soft text-primary-soft-foreground hover:brightness-108 active:brightness-92",
  /** Reads as a link in a text. The finger gets more than the letters. */
  link: "relative h-auto whitespace-normal rounded-sm p-0 text-left text-primary-text after:absolute after:-inset-2 hover:underline",
};

const sizes = {
  default: "h-9 rounded-lg px-3.5 text-sm in-data-sheet:h-11 in-data-sheet:rounded-xl",
  xs: "h-7 gap-1.25 rounded-md px-2.5 text-xs",
  sm: "h-8 rounded-md px-3 text-sm",
  lg: "h-12 rounded-xl px-5 text-base",
  icon: "size-9 rounded-lg",
  "icon-sm": "size-8 rounded-md",
  "icon-lg": "size-12 rounded-xl [&_svg:not([class*=size-])]:size-5",
};

/** The spinner takes the place of an icon, else that of the label: the width never changes. */
const loadingStyles =
  "cursor-default [&>[data-slot=spinner]+svg]:hidden not-has-[>svg+svg]:[&>svg]:absolute";
const hiddenLabel = "not-has-[>svg+svg]:[-webkit-text-fill-color:transparent]";
/** Beside a link there is room, and its text may say what it waits for. */
const besideLabel = "not-has-[>svg+svg]:[&>svg]:right-full not-has-[>svg+svg]:[&>svg]:mr-2";

export type ButtonVariant = keyof typeof variants;

export type ButtonProps = ComponentProps<"button"> & {
  variant?: ButtonVariant;
  size?: keyof typeof sizes;
  /** Draws the single child, such as a link, as the button. */
  asChild?: boolean;
  /** Shows a spinner; pressing does nothing. */
  loading?: boolean;
};

export function Button({
  variant = "default",
  size = "default",
  asChild = false,
  loading = false,
  onClick,
  className,
  children,
  ...props
}: ButtonProps) {
  const shared = {
    "data-slot": "button",
    "data-variant": variant,
    "data-size": size,
    className: cn(
      "inline-flex shrink-0 select-none items-center justify-center gap-2 whitespace-nowrap font-semibold",
      "transition-[background-color,filter,scale] duration-150 active:scale-97",
      "disabled:pointer-events-none disabled:opacity-50 aria-disabled:pointer-events-none aria-disabled:opacity-50",
      loading && [loadingStyles, variant === "link" ? besideLabel : hiddenLabel],
      "[&_svg:not([class*=size-])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg]:stroke-2",
      "touchable",
      focusRing,
      sizes[size],
      variants[variant],
      className,
    ),
  };
  if (asChild) {
    return (
      <Slot.Root {...shared} {...props} onClick={onClick}>
        {children}
      </Slot.Root>
    );
  }
  return (
    <button
      type="button"
      {...shared}
      {...props}
      // Not disabled while loading: that would take the keyboard's place on the page away.
      onClick={loading ? ignore : onClick}
      aria-busy={loading || undefined}
    >
      {loading && <Spinner />}
      {children}
    </button>
  );
}

/** Enter in a field presses the form's button too; this keeps it from sending twice. */
function ignore(event: MouseEvent) {
  event.preventDefault();
  event.stopPropagation();
}
