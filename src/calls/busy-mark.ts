/**
 * While one thing is done to the devices or the shared screen, no other one can be begun. The bar keeps
 * the mark and hands it to whoever stands in it.
 */
export type BusyMark = {
  readonly isBusy: boolean;
  /** Does nothing while something else runs. A failure only ends it. */
  readonly run: (work: () => Promise<unknown>) => void;
};
