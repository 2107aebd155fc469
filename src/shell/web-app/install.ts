import { hasDesktopBridge } from "@/lib/desktop";
import { derived } from "@/lib/store/derived";
import { PersistedValue } from "@/lib/store/persisted-value";
import { ValueStore } from "@/lib/store/value-store";
import { iosViewport, isIosDevice } from "./device";

/** What Chromium's browsers send when the page may be installed. */
type InstallPromptEvent = Event & {
  prompt(): Promise<void>;
  readonly userChoice: Promise<{ outcome: "accepted" | "dismissed" }>;
};

const standalone = globalThis.matchMedia?.("(display-mode: standalone)");
const isIosStandalone = () => (navigator as { standalone?: boolean }).standalone === true;

/** The page runs as an installed app. */
export const isStandalone = new ValueStore(standalone?.matches || isIosStandalone());
const deferredPrompt = new ValueStore<InstallPromptEvent | null>(null);

/** How the page can be installed here: by the browser's question, or by hand. */
export const installPromptMode = derived((): "none" | "prompt" | "ios" => {
  if (hasDesktopBridge || isStandalone.get()) return "none";
  if (deferredPrompt.get()) return "prompt";
  return isIosDevice() ? "ios" : "none";
});

export const pwaInstallDismissed = new PersistedValue<boolean>("ulmera:pwa-install-dismissed", {
  parse: (text) => text === "true",
  format: String,
});

/** Asks the browser to install the page; true when the user agreed. */
export async function runInstallPrompt(): Promise<boolean> {
  const event = deferredPrompt.get();
  if (!event) return false;
  // It can be used once.
  deferredPrompt.set(null);
  await event.prompt();
  return (await event.userChoice).outcome === "accepted";
}

/** Keeps the browser's offer for our own button. */
export function captureInstallPrompt(): void {
  window.addEventListener("beforeinstallprompt", (event) => {
    event.preventDefault();
    deferredPrompt.set(event as InstallPromptEvent);
  });
  window.addEventListener("appinstalled", () => {
    deferredPrompt.set(null);
    isStandalone.set(true);
  });
}

export function watchDisplayMode(): void {
  standalone?.addEventListener("change", ({ matches }) => isStandalone.set(matches));
  if (!isIosDevice()) return;
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (viewport) viewport.content = iosViewport(viewport.content);
}
