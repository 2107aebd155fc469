import { IamAuthError } from "./iam-error";
import { iamClient } from "./identity";

/** The flow by which the service wants the user to prove themselves first, if that is the error. */
export function stepUpFlowToken(error: unknown): string | null {
  if (!(error instanceof IamAuthError) || error.code !== "step_up_required") return null;
  const token = error.details?.security_flow_token;
  return typeof token === "string" && token !== "" ? token : null;
}

/** Opens that flow. When it answers true, the caller goes to `/security`. */
export async function tryStepUp(error: unknown): Promise<boolean> {
  const token = stepUpFlowToken(error);
  if (!token) return false;
  return (await iamClient.security.flow.resumeByToken(token)).error === null;
}
