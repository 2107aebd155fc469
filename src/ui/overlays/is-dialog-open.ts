const openOverlay = ["dialog", "alertdialog", "menu", "listbox"]
  .map((role) => `[role="${role}"][data-state="open"]`)
  .join();

/** How many dialogs, questions, menus and lists of choices are open, without those that fade away. */
export const countOpenOverlays = (root: ParentNode = document): number =>
  root.querySelectorAll(openOverlay).length;

/** Something is open somewhere in the document that has the keyboard for itself. */
export const isDialogOpen = (root?: ParentNode): boolean => countOpenOverlays(root) > 0;
