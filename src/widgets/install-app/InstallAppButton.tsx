/*
 * Offers to install the page in the way installPromptMode allows: "prompt" runs the browser's own
 * question, "none" shows nothing, and otherwise a press opens the dialog that explains the steps.
 */
import { Download } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { installPromptMode, runInstallPrompt } from "@/shell/web-app/install";
import { Button, type ButtonProps } from "@/ui/controls/Button";
import { saidInWideHeader } from "@/ui/controls/styles";
import { IosInstall } from "./ios-install";

/** Installs the page as an app, where the browser lets it. */
export function InstallAppButton(props: Pick<ButtonProps, "className" | "variant" | "size">) {
  const translate = useTranslate();
  const mode = useValue(installPromptMode);
  const [isExplained, setExplained] = useState(false);
  // Must stay below the hooks, which have to run in each render. If the mode turns to "none" while
  // the dialog is open, the dialog goes too.
  if (mode === "none") return null;
  return (
    <>
      <Button
        {...props}
        onClick={() => (mode === "prompt" ? void runInstallPrompt() : setExplained(true))}
      >
        <Download />
        <span className={saidInWideHeader}>{translate("ulmera.app.install.install")}</span>
      </Button>
      <IosInstall open={isExplained} onOpenChange={setExplained} />
    </>
  );
}
