/** People point with a finger here: a field that gets the focus brings up a keyboard. */
export const isCoarsePointer = (): boolean =>
  typeof matchMedia === "function" && matchMedia("(pointer: coarse)").matches;
