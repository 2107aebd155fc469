/** Buttons and selects that a bot puts below its message or in place of the keyboard. */
export const BOT_BUTTON_CLASS =
  "relative flex min-h-10 min-w-0 items-center justify-center rounded-md bg-secondary px-3 font-semibold text-secondary-foreground text-sm transition-colors hover:bg-tint-pressed";
