import type { UlmeraClient } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { type HandleFormError, handleErrorMessage } from "@/derived/handles/handle-verdicts";
import { trackAnalytics } from "@/identity/analytics";

export type OnboardingValues = { displayName: string; handle: string };

const notSaved: HandleFormError = { field: "root", key: "ulmera.app.onboarding.error.saveFailed" };

/** Saves the name and then the handle. Answers what the form has to say; null when all is well. */
export async function submitOnboarding(
  { users }: Pick<UlmeraClient, "users">,
  { displayName, handle }: OnboardingValues,
): Promise<HandleFormError | null> {
  try {
    await users.updateProfile({ displayName });
  } catch {
    return notSaved;
  }
  try {
    await users.setHandle(normalizeHandle(handle));
  } catch (error) {
    return handleErrorMessage(error) ?? notSaved;
  }
  trackAnalytics("onboarding_complete");
  return null;
}
