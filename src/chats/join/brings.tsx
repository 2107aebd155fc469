/*
 * Mounts the invitation dialog for the whole app and drives it from pendingJoinSecretStore. A
 * secret in the store opens it, and a change of its open state calls clearJoinSecret.
 */
import { Suspense } from "react";
import { useHasHandle } from "@/derived/people/has-handle";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { clearJoinSecret, pendingJoinSecretStore } from "@/shell/links/join-secret";

const JoinLinkDialog = lazyDialog(async () => (await import("./JoinLinkDialog")).JoinLinkDialog);

/** Shows the invitation that a link in a message or in the address leads to. */
function InvitationMount() {
  const secret = useValue(pendingJoinSecretStore);
  // Until the user has a handle, the secret waits in the store and the dialog stays closed.
  const hasHandle = useHasHandle();
  return (
    <Suspense>
      <JoinLinkDialog
        secret={secret}
        open={secret !== null && hasHandle}
        onOpenChange={clearJoinSecret}
      />
    </Suspense>
  );
}

export const brings: Brings = { mounts: [InvitationMount] };
