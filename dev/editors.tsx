/*
 * Mounts a single page that stacks the image, video, recorder and create sections under the kit
 * bar. The theme is installed before the first render. The sections share no state through this
 * code: it gives them a common motion setting, a tooltip provider and a toaster, and nothing else.
 */
import "../src/app/app.css";
import { MotionConfig } from "motion/react";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { Toaster } from "@/ui/overlays/Toaster";
import { installTheme } from "@/ui/theme/theme";
import { Create } from "./editors/Create";
import { Images } from "./editors/Images";
import { Recorders } from "./editors/Recorders";
import { Videos } from "./editors/Videos";
import { KitBar } from "./kit/KitBar";

// What the composer opens, each with what it hands back.
installTheme();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <KitBar />
        <main className="mx-auto max-w-310 px-4 pb-16 sm:px-10">
          <Images />
          <Videos />
          <Recorders />
          <Create />
        </main>
        <Toaster />
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
