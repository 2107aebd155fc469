/** What a row says quietly, also while it is selected. */
export const quietRowText =
  "text-muted-foreground group-data-selected/row:text-primary-foreground/85";
