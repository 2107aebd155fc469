/** How the sections of a profile and the name above them move. */
export const PROFILE_SECTION_TRANSITION = { duration: 0.3, ease: [0.22, 1, 0.36, 1] } as const;

/** The heading of a section, also that of the custom status. */
export const PROFILE_SECTION_LABEL_CLASS =
  "font-semibold text-muted-foreground text-xs uppercase tracking-wider";

/** The large buttons in a row: write, add to the contacts, edit, save. */
export const PROFILE_ACTION_BUTTON_CLASS = "h-12 flex-1 rounded-2xl font-semibold text-base";
