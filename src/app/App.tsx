import { MotionConfig } from "motion/react";
import { RouterProvider } from "react-router";
import { isFramelessWindow } from "@/lib/desktop";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { TitleBar } from "@/widgets/title-bar/TitleBar";
import { UpdateDialogs } from "@/widgets/updates/UpdateDialogs";
import { appRouter } from "./router";

/** The page: its routes, and what stands above all of them. */
export function App() {
  return (
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        {isFramelessWindow && <TitleBar />}
        <UpdateDialogs />
        <ConfirmProvider>
          <RouterProvider router={appRouter} />
          <Toaster
            position="top-center"
            closeButton
            mobileOffset={{ top: "calc(0.75rem + var(--safe-top))" }}
          />
        </ConfirmProvider>
      </TooltipProvider>
    </MotionConfig>
  );
}
