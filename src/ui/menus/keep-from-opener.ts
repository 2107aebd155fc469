import type { SyntheticEvent } from "react";

/**
 * React hands a click in a menu on to whatever the menu is written into: choosing from the menu of
 * a row must not also press the row.
 */
export const keepFromOpener = (event: SyntheticEvent): void => event.stopPropagation();
