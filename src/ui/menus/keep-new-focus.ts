/**
 * A menu that closes gives the focus back to its opener, unless something took it meanwhile: a dialog
 * that was chosen in the menu would see its field left before anybody wrote there.
 */
export function keepNewFocus(event: Event): void {
  if (document.activeElement !== document.body) event.preventDefault();
}
