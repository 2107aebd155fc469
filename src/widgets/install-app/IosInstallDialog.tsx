/*
 * Shows a dialog with a numbered list of steps, each with an icon and a translated text. It
 * doesn't remember whether it is open: the caller holds that and hears of changes through
 * onOpenChange.
 */
import { Check, Share, SquarePlus } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import {
  DialogBody,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";

/**
 * The order counts: the number shown is index + 1, so the first entry reads "1." and moving an
 * entry renumbers the list. The const assertion keeps each entry a pair of key and icon; without
 * it both would merge into one mixed type, and neither translate nor the markup could use them.
 */
const steps = [
  ["ulmera.app.install.iosStep1", Share],
  ["ulmera.app.install.iosStep2", SquarePlus],
  ["ulmera.app.install.iosStep3", Check],
] as const;

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** How to install the page on iOS, which offers no question of its own. */
export function IosInstallDialog({ open, onOpenChange }: Props) {
  const translate = useTranslate();
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent>
        <DialogHeader>
          <DialogTitle>{translate("ulmera.app.install.iosTitle")}</DialogTitle>
          <DialogDescription>{translate("ulmera.app.install.iosHint")}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <ol className="grid gap-3 pb-2">
            {steps.map(([key, Icon], index) => (
              <li key={key} className="flex items-center gap-3">
                <span className="grid size-10 shrink-0 place-items-center rounded-xl bg-primary-soft text-primary-soft-foreground">
                  <Icon className="size-5" />
                </span>
                <span>
                  {index + 1}. {translate(key)}
                </span>
              </li>
            ))}
          </ol>
        </DialogBody>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
