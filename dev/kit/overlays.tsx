/*
 * Shows the overlay samples inside one ConfirmProvider, so that they share its context, with a
 * single Toaster beside the grid that keeps clear of the safe area on mobile.
 */
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { Dialogs } from "./Dialogs";
import { Menus } from "./Menus";
import { Popovers } from "./Popovers";
import { Questions, Toasts } from "./Questions";

export function OverlaySections() {
  return (
    <ConfirmProvider>
      <div className="grid gap-x-10 sm:grid-cols-2 md:grid-cols-3">
        <Menus />
        <Popovers />
        <Dialogs />
        <Questions />
        <Toasts />
      </div>
      <Toaster
        position="top-center"
        closeButton
        mobileOffset={{ top: "calc(0.75rem + var(--safe-top))" }}
      />
    </ConfirmProvider>
  );
}
