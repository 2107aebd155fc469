import { doublingDelay } from "@/lib/back-off";
import { coreLog } from "@/wire/core-logger";
import { UlmeraError } from "@/wire/ulmera-error";
import { meaningOf } from "./errors/failure-meaning";

const FIRST_DELAY_MS = 800;
const LONGEST_DELAY_MS = 15_000;

/**
 * For work that nobody will ask for again, such as loading what is on screen already: repeats it
 * until it succeeds, the service refuses it, or it is no longer wanted. True when it succeeded.
 */
export async function keepTrying(
  work: () => Promise<void>,
  isWanted: () => boolean,
): Promise<boolean> {
  for (let failures = 0; isWanted(); failures++) {
    try {
      await work();
      return true;
    } catch (error) {
      coreLog.warn("what is on screen can't be loaded yet", error);
      if (meaningOf(UlmeraError.from(error)) === "refused") return false;
    }
    const delayMs = doublingDelay(failures, FIRST_DELAY_MS, LONGEST_DELAY_MS);
    await new Promise((resolve) => setTimeout(resolve, delayMs));
  }
  return false;
}
