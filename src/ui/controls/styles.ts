/** The rings of keyboard focus, for controls that have a shadow or an inner line of their own. */
export const focusRing = "outline-hidden focus-visible:shadow-(--focus)";

/** For what is mostly gone again at once, as a count is that the user is just reading. */
export const shownLate = "transition-opacity delay-500 starting:opacity-0";

/** What says that something is on its way: only where the wait is long enough to be noticed. */
export const shownWhenSlow = "transition-opacity delay-300 starting:opacity-0";

/** Border, focus, disabled and invalid states that every text field shares. */
export const fieldStyles = [
  "w-full min-w-0 bg-field text-foreground inset-ring-1 inset-ring-border-strong/80",
  "outline-hidden transition-shadow duration-150 placeholder:text-muted-foreground",
  "focus-visible:inset-ring-focus-border focus-visible:shadow-[0_0_0_3px_hsl(var(--ring)/0.22)]",
  "disabled:pointer-events-none disabled:opacity-50",
  "aria-invalid:inset-ring-destructive-text aria-invalid:shadow-[0_0_0_3px_hsl(var(--destructive)/0.22)]",
].join(" ");

/** Text of fields: below 16 px phones zoom the page when a field gets the focus. */
export const fieldText = "text-base md:text-sm";

/** The small field of dense forms, and the tall one of forms that stand alone. */
export const fieldSizes = {
  default: `rounded-md px-2.5 ${fieldText}`,
  lg: "rounded-xl px-3.5 text-base",
};

/** What boxes, switches and radio buttons share. The finger's target reaches beyond the control. */
export const choiceStyles = [
  "relative shrink-0 cursor-pointer transition-[background-color,box-shadow] duration-150",
  "after:-inset-x-3 after:-inset-y-2 after:absolute in-data-sheet:after:-inset-y-2.5",
  "disabled:cursor-default disabled:opacity-50",
  "aria-invalid:inset-ring-[1.5px] aria-invalid:inset-ring-destructive-text aria-invalid:shadow-[0_0_0_3px_hsl(var(--destructive)/0.22)]",
  focusRing,
].join(" ");

/** The words of a button that its icon stands for where the head of a page has no room for both. */
export const saidInWideHeader = "@max-[25rem]:in-data-[slot=island-header-row]:sr-only";
