/*
 * Puts one offer into the shared banner, in one of two ways: where the install mode is "prompt"
 * the button runs the install prompt, else it opens an explanation inside the banner. The
 * dismissal lives in a shared store value and so outlives this component, while the open
 * explanation is local state.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { isMobileTouchDevice } from "@/shell/web-app/device";
import { installPromptMode, pwaInstallDismissed, runInstallPrompt } from "@/shell/web-app/install";
import { IosInstall } from "@/widgets/install-app/ios-install";
import { Banner } from "./Banner";

/** Offers on phones to put the app on the home screen. */
export function InstallAppBanner({ className }: { className?: string }) {
  const t = useTranslate();
  const mode = useValue(installPromptMode);
  const isDismissed = useValue(pwaInstallDismissed);
  const [isExplained, setExplained] = useState(false);
  // Stands after the hooks, which React needs in the same order on each render.
  if (mode === "none" || isDismissed || !isMobileTouchDevice()) return null;
  return (
    <Banner
      text={t("ulmera.app.install.banner")}
      action={t(mode === "prompt" ? "ulmera.app.install.install" : "ulmera.app.install.how")}
      onAction={() => (mode === "prompt" ? void runInstallPrompt() : setExplained(true))}
      onDismiss={() => pwaInstallDismissed.set(true)}
      className={className}
    >
      <IosInstall open={isExplained} onOpenChange={setExplained} />
    </Banner>
  );
}
