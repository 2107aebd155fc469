/*
 * Renders every component exported by two files of sections, collected by an eager glob, below the
 * kit bar. A new export in either file appears on the page without a change here, so those files
 * may export nothing but components that work without props. The key joins file path and export
 * name, which keeps equal names from different files apart.
 */
import "../src/app/app.css";
import { MotionConfig } from "motion/react";
import { type ComponentType, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { installTheme } from "@/ui/theme/theme";
import { KitBar } from "./kit/KitBar";

// Each file of sections exports them as one component named after what it shows.
const sections = import.meta.glob<Record<string, ComponentType>>(
  ["./kit/controls.tsx", "./kit/overlays.tsx"],
  { eager: true },
);

installTheme();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <KitBar />
        <main className="mx-auto max-w-310 px-4 pb-16 sm:px-10">
          {Object.entries(sections).flatMap(([file, components]) =>
            Object.entries(components).map(([name, Sections]) => (
              <Sections key={`${file} ${name}`} />
            )),
          )}
        </main>
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
