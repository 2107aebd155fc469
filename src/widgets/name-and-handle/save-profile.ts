import type { UlmeraClient } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { type HandleFormError, handleErrorMessage } from "@/derived/handles/handle-verdicts";

type Profile = { displayName: string; bio?: string; handle: string };

const notSaved: HandleFormError = { field: "root", key: "ulmera.app.onboarding.error.saveFailed" };

/**
 * Saves the name and then the handle, unless the user has that one already. Answers what the form has
 * to say; null when all is well.
 */
export async function saveProfile(
  { users }: Pick<UlmeraClient, "users">,
  { handle: typed, ...texts }: Profile,
  currentHandle: string,
): Promise<HandleFormError | null> {
  try {
    await users.updateProfile(texts);
  } catch {
    return notSaved;
  }
  const handle = normalizeHandle(typed);
  if (handle === currentHandle) return null;
  try {
    await users.setHandle(handle);
  } catch (error) {
    return handleErrorMessage(error) ?? notSaved;
  }
  return null;
}
