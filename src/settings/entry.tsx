import { Suspense, useState } from "react";
import { clientAtom, type UlmeraClient } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import {
  isSettingsOpenAtom,
  setSettingsOpen,
  settingsCategoryAtom,
} from "@/shell/navigation/navigation-state";
import { lazyPart } from "@/shell/stale-code";
import { Spinner } from "@/ui/controls/Spinner";

const AppSettingsDialog = lazyPart(
  async () => (await import("./AppSettingsDialog")).AppSettingsDialog,
);
const OnboardingDialog = lazyPart(
  async () => (await import("./onboarding/OnboardingDialog")).OnboardingDialog,
);

/** True for good once it was true: a dialog stays for its closing, and for what it remembers. */
function useEver(isTrue: boolean): boolean {
  const [wasTrue, setWasTrue] = useState(isTrue);
  if (isTrue && !wasTrue) setWasTrue(true);
  return wasTrue || isTrue;
}

/** Appears only when the wait is long enough to be noticed. */
const SlowLoading = () => (
  <Spinner className="pointer-events-none fixed inset-0 z-(--level-popup) m-auto size-8 transition-opacity delay-300 starting:opacity-0" />
);

/** The settings of the application. Stands once beside the screens of a signed-in user. */
export function SettingsMount() {
  const isOpen = useValue(isSettingsOpenAtom);
  const category = useValue(settingsCategoryAtom);
  if (!useEver(isOpen)) return null;
  return (
    <Suspense fallback={isOpen && <SlowLoading />}>
      <AppSettingsDialog open={isOpen} onOpenChange={setSettingsOpen} initialCategory={category} />
    </Suspense>
  );
}

/** Asks a new user for a name and a handle. Stands once beside the screens of a signed-in user. */
export function OnboardingMount() {
  const client = useValue(clientAtom);
  return client && <OnboardingOfClient client={client} />;
}

function OnboardingOfClient({ client }: { client: UlmeraClient }) {
  const selfId = useValue(client.stores.selfId);
  return selfId && <OnboardingOfUser key={selfId} client={client} selfId={selfId} />;
}

function OnboardingOfUser({ client, selfId }: { client: UlmeraClient; selfId: string }) {
  const me = useRow(client.stores.users, selfId);
  const isNeeded = me !== undefined && !me.handle;
  if (!useEver(isNeeded) || !me) return null;
  return (
    <Suspense>
      <OnboardingDialog client={client} me={me} isNeeded={isNeeded} />
    </Suspense>
  );
}
