import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { identityErrorText } from "./error-text";

type Outcome = { error: unknown };

/** Runs the requests of a screen one at a time and keeps what the user has to know of the last one. */
export function useBusyRunner() {
  useTranslate(); // the error follows the language
  const [busy, setBusy] = useState(false);
  const [failure, setError] = useState<unknown>(null);

  /** Answers whether it worked. */
  const run = async (action: () => Promise<Outcome>): Promise<boolean> => {
    setBusy(true);
    setError(null);
    try {
      const { error } = await action();
      setError(error);
      return !error;
    } catch (error) {
      setError(error);
      return false;
    } finally {
      setBusy(false);
    }
  };

  return { busy, error: failure ? identityErrorText(failure) : "", setError, run };
}

export type BusyRunner = ReturnType<typeof useBusyRunner>;
