import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { identityErrorText } from "@/identity/error-text";
import type { AuthFlowResult, AuthFlowState } from "@/identity/flows/auth-flow";
import { useSession } from "@/identity/identity";
import { tryStepUp } from "@/identity/step-up";
import { useGo } from "./navigation";

export type FlowRequest = ReturnType<typeof useFlowRequest>;

/**
 * Sends the requests of a form and keeps what the user has to know of them. `send` gives the new
 * state of the flow, or null when there is none: `errorText` then says why. `isDone`: they have signed
 * the user in.
 */
export function useFlowRequest({ canStepUp }: { canStepUp: boolean }) {
  useTranslate(); // the error follows the language
  const go = useGo();
  const { isAuthenticated: isDone } = useSession();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);

  const ask = async (request: () => Promise<AuthFlowResult>): Promise<AuthFlowState | null> => {
    const { state, error } = await request();
    if (!error) return state;
    if (!canStepUp || !(await tryStepUp(error))) throw error;
    go("/security");
    return null;
  };

  const send = async (request: () => Promise<AuthFlowResult>): Promise<AuthFlowState | null> => {
    setBusy(true);
    try {
      const state = await ask(request);
      setFailure(null);
      return state;
    } catch (error) {
      setFailure(error);
      return null;
    } finally {
      setBusy(false);
    }
  };

  const errorText = failure ? identityErrorText(failure) : "";
  return { send, isBusy: isBusy || isDone, isDone, errorText };
}
