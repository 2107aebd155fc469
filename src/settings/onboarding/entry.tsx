/*
 * Mounts the onboarding dialog once useOpenedOnce lets it through. The client, the user's own id
 * and the record are waited for one component at a time, because a hook can't be skipped within a
 * single one.
 */
import { Suspense } from "react";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyPart } from "@/shell/stale-code";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";

const OnboardingDialog = lazyPart(
  async () => (await import("./OnboardingDialog")).OnboardingDialog,
);

/** Asks a new user for a name and a handle. */
function OnboardingMount() {
  const client = useValue(clientAtom);
  return client && <OnboardingOfClient client={client} />;
}

function OnboardingOfClient({ client }: { client: UlmeraClient }) {
  const selfId = useValue(client.stores.selfId);
  return selfId && <OnboardingOfUser key={selfId} client={client} selfId={selfId} />;
}

function OnboardingOfUser({ client, selfId }: { client: UlmeraClient; selfId: string }) {
  const me = useRow(client.stores.users, selfId);
  // A record that isn't there yet doesn't count as one without a handle; only a present record
  // with an empty handle gives true.
  const isNeeded = me !== undefined && !me.handle;
  // The hook stands first so that it runs on every render; after !me it would be skipped while the
  // record is absent, which breaks the order of hooks.
  if (!useOpenedOnce(isNeeded) || !me) return null;
  return (
    <Suspense>
      <OnboardingDialog client={client} me={me} isNeeded={isNeeded} />
    </Suspense>
  );
}

export const brings: Brings = { mounts: [OnboardingMount] };
