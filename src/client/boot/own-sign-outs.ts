import type { IamClient } from "@/identity/iam-client";

/**
 * Tells whether the user ended the last session, in whichever tab. The other tabs hear of it when
 * the service has answered, which may be after it has refused them.
 */
export function watchOwnSignOuts({ auth }: Pick<IamClient, "auth">): () => boolean {
  const channel = new BroadcastChannel("ulmera:signedOut");
  let isOwn = false;
  channel.addEventListener("message", () => {
    isOwn = true;
  });
  auth.onAuthStateChange((_, session) => {
    isOwn = session === null && (isOwn || auth.isSigningOut);
    if (auth.isSigningOut) channel.postMessage(null);
  });
  return () => isOwn;
}
