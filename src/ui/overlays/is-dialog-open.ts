const openOverlay = ["dialog", "alertdialog", "menu"]
  .map((role) => `[role="${role}"][data-state="open"]`)
  .join();

/** A dialog, a question or a menu is open somewhere in the document. */
export const isDialogOpen = (root: ParentNode = document): boolean =>
  root.querySelector(openOverlay) !== null;
