import { derived } from "./derived";
import { StepClock } from "./minute-clock";

const secondClock = new StepClock(1000);

/** The whole second that it is now, counted from 1970; for what runs while somebody looks at it. */
export const unixSecondClock = derived(() => secondClock.get() / 1000);
