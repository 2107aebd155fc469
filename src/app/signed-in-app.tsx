import { toast } from "sonner";
import { bootClient } from "@/client/boot/boot-client";
import { clientAtom, subscribeEphemeral } from "@/client/current-client";
import { useValue } from "@/lib/store/hooks";
import { forgetNavigationOfOthers } from "@/shell/navigation/forget-user";
import { notify } from "@/shell/notify";
import type { AppRouter } from "@/shell/routes/app-route";
import { beginAtAddress } from "@/shell/routes/apply-location";
import { AuthLoadingPage } from "@/sign-in/entry";
import { AppShell } from "./AppShell";
import { appWork } from "./client-work/app-work";

/** From now on the page has a client whenever somebody is signed in. */
export function startClient(): void {
  // A bot answers a press on one of its buttons. Every tab hears it; the user looks at one.
  subscribeEphemeral(({ kind }) => {
    if (kind.case !== "interactionAck" || document.hidden) return;
    if (kind.value.toast) toast.info(kind.value.toast);
  });
  forgetNavigationOfOthers();
  beginAtAddress(location.hash.slice(1));
  bootClient({ notify, work: appWork });
}

/** The screens, which read their client while they are drawn. */
export function SignedInApp({ router }: { router: AppRouter }) {
  return useValue(clientAtom) ? <AppShell router={router} /> : <AuthLoadingPage />;
}
