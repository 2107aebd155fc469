/*
 * Sets the page up and then draws it: texts first, then watchers, flows that resume and the theme,
 * and last the React root. The calls marked void give promises that are not awaited, so the first
 * drawing doesn't wait for their outcome.
 */
import "./app.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { addTexts } from "@/i18n/i18n";
import type { Dictionary } from "@/i18n/load-texts";
import { watchAccountDeletion } from "@/identity/account-deletion";
import { loadPublicConfig } from "@/identity/public-config";
import { resumeAuthFlowOnce, startSecurityFlowResume } from "@/identity/resume-flows";
import { isFramelessWindow } from "@/lib/desktop";
import { playUpdateMock } from "@/shell/desktop/update-mock";
import { followUpdater } from "@/shell/desktop/updates";
import { watchLeaving, watchTyping } from "@/shell/reload-hold";
import { watchStaleChunks } from "@/shell/stale-code";
import { captureInstallPrompt, watchDisplayMode } from "@/shell/web-app/install";
import { registerServiceWorker } from "@/shell/web-app/updates";
import { appTelemetry } from "@/telemetry/app-telemetry";
import "@/ui/theme/text-scale";
import { installTheme } from "@/ui/theme/theme";
import { trackVisualViewport } from "@/ui/viewport";
import { App } from "./App";
import { loadAppWithSession } from "./load-signed-in-app";
import { keepPressesInTurns } from "./presses-in-turns";
import { renderErrorHooks } from "./render-errors";
import { refuseStrayDrops } from "./stray-drops";
import { startWakeLock } from "./wake-lock";

/** Starts the app and draws its page, whose texts have come beside its code. */
export function startApp(texts: Dictionary): void {
  // The order counts, and nothing here waits for the network.
  addTexts(texts);
  // Stands before the first dynamic import of this function.
  watchStaleChunks();
  // The states are a chunk of their own, which a page without telemetry never fetches.
  if (appTelemetry.active()) {
    void import("./telemetry-states").then((states) => states.registerTelemetryStates());
  }
  // Marks the app as not ready and begins to load the signed-in code once there is a session,
  // without waiting for React to draw.
  loadAppWithSession();
  void loadPublicConfig();
  void resumeAuthFlowOnce();
  void startSecurityFlowResume();
  watchAccountDeletion();
  if (isFramelessWindow) document.documentElement.style.setProperty("--titlebar-h", "32px");
  followUpdater();
  playUpdateMock();
  watchDisplayMode();
  trackVisualViewport();
  captureInstallPrompt();
  void registerServiceWorker();
  watchLeaving();
  watchTyping();
  startWakeLock();
  refuseStrayDrops();
  installTheme();
  keepPressesInTurns();

  const root = document.getElementById("root");
  // Fails with a clear message instead of an obscure one from React; the watchers above already
  // run by then.
  if (!root) throw new Error("Root element #root not found");
  // React takes the error hooks only when the root is created, so they can't be added afterwards.
  createRoot(root, renderErrorHooks).render(
    <StrictMode>
      <App />
    </StrictMode>,
  );
}
