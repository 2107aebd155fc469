import type { AuthFlowState } from "@/identity/flows/auth-flow";

/** What every screen of a step gets. */
export type StepProps = { state: AuthFlowState };
