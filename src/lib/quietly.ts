/** For changes whose refusal shows by itself: everything stays as it was. */
export const quietly = (work: Promise<unknown>): void => void work.catch(() => {});
