/*
 * Nests the app-wide providers around the router and around the parts that don't belong to any
 * route. Those parts stand beside the router, not within it, so they stay mounted while routes
 * change.
 */
import { MotionConfig } from "motion/react";
import { RouterProvider } from "react-router";
import { isFramelessWindow } from "@/lib/desktop";
import { AboveRoutes } from "@/shell/above-routes";
import { lazyPart, PartPlace } from "@/shell/lazy-part";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { Toaster } from "@/ui/overlays/Toaster";
import { MediaViewerHost } from "@/widgets/media-viewer/MediaViewerHost";
import { UpdateDialogs } from "@/widgets/updates/UpdateDialogs";
import { appRouter } from "./router";

/** Only windows on a desktop have one. */
const TitleBar = lazyPart(async () => (await import("@/widgets/title-bar/TitleBar")).TitleBar);

/** The page: its routes, and what stands above all of them. */
export function App() {
  // The nesting decides who can use what: tooltips reach everything here, the title bar included,
  // while confirmations reach only the routes and their neighbours inside `ConfirmProvider`. The
  // title bar and the update dialogs stand outside of it.
  return (
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        {isFramelessWindow && (
          <PartPlace>
            <TitleBar />
          </PartPlace>
        )}
        <UpdateDialogs />
        <ConfirmProvider>
          <RouterProvider router={appRouter} />
          <AboveRoutes />
          <MediaViewerHost />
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
