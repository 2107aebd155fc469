/*
 * Mounts the onboarding dialog and opens it while the user's record has no handle. Three nested
 * components wait in turn for the client, the user's own id and the record, so that each calls its
 * store hook only with what that hook needs.
 */
import { Suspense } from "react";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";

const OnboardingDialog = lazyDialog(
  async () => (await import("./OnboardingDialog")).OnboardingDialog,
);

/** Asks a new user for a name and a handle. */
function OnboardingMount() {
  const client = useValue(clientAtom);
  return client && <OnboardingOfClient client={client} />;
}

function OnboardingOfClient({ client }: { client: UlmeraClient }) {
  const selfId = useValue(client.stores.selfId);
  // With another id the key makes a new instance, so that neither a finished dialog nor typed text
  // carries over to the next user.
  return selfId && <OnboardingOfUser key={selfId} client={client} selfId={selfId} />;
}

function OnboardingOfUser({ client, selfId }: { client: UlmeraClient; selfId: string }) {
  const me = useRow(client.stores.users, selfId);
  return (
    me && (
      <Suspense>
        <OnboardingDialog client={client} me={me} open={!me.handle} />
      </Suspense>
    )
  );
}

export const brings: Brings = { mounts: [OnboardingMount] };
