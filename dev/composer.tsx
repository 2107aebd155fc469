/*
 * Sets up the composer's page: theme and client first, then the providers for motion, tooltips,
 * confirmations and toasts around it. `Page` chooses between the sign-in form and the composer by
 * whether there is a client.
 */
import "../src/app/app.css";
import { MotionConfig } from "motion/react";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { bootClient } from "@/client/boot/boot-client";
import { clientAtom } from "@/client/current-client";
import { brings } from "@/composer/send/brings";
import { useValue } from "@/lib/store/hooks";
import { ClientPeerWorld } from "@/shell/ClientPeerWorld";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { installTheme } from "@/ui/theme/theme";
import { ComposerPage, SignInForm } from "./composer/ComposerPage";

installTheme();
// The composer's own `work` is handed over at boot, and notices are dropped.
bootClient({ notify: () => {}, work: brings.work });

function Page() {
  // `ComposerPage` asks `ulmera()` for the current client, so it is mounted only when there is
  // one.
  if (!useValue(clientAtom)) return <SignInForm />;
  return (
    <ClientPeerWorld>
      <ComposerPage />
    </ClientPeerWorld>
  );
}

createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <ConfirmProvider>
          <main className="flex h-dvh flex-col">
            <Page />
          </main>
          <Toaster />
        </ConfirmProvider>
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
