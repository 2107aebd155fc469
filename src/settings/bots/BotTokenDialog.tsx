import { Copy } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { copyText } from "@/ui/copy-text";
import { DialogDescription, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";

const texts = "ulmera.settings.bots.token";

type Props = {
  token: string | null;
  /** The dialog is gone, and the token with it. */
  onClose: () => void;
};

/** Shows the secret of a bot, once. */
export function BotTokenDialog({ token, onClose }: Props) {
  const translate = useTranslate();
  // The token is still seen while the dialog fades.
  const [isFading, setFading] = useState(false);
  const forget = () => {
    setFading(false);
    onClose();
  };
  const copy = async () => {
    // A token that wasn't copied stays to be selected by hand.
    if (token && (await copyText(token))) toast.success(translate(`${texts}.copied`));
  };
  return (
    <ResponsiveDialog open={token !== null && !isFading} onOpenChange={() => setFading(true)}>
      <ResponsiveDialogContent onCloseAutoFocus={forget}>
        <DialogHeader>
          <DialogTitle>{translate(`${texts}.title`)}</DialogTitle>
          <DialogDescription>{translate(`${texts}.description`)}</DialogDescription>
        </DialogHeader>
        <code className="select-text break-all rounded-xl bg-tint-hover px-3 py-2.5 font-mono text-sm">
          {token}
        </code>
        <Button onClick={() => void copy()} className="w-full">
          <Copy />
          {translate(`${texts}.copy`)}
        </Button>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
