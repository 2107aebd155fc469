import { X } from "lucide-react";
import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";

/** The small cross of an overlay. Whoever shows it says where it stands. */
export function CloseButton({ className, ...props }: ComponentProps<typeof Button>) {
  const translate = useTranslate();
  return (
    <Button
      variant="ghost"
      size="icon-sm"
      aria-label={translate("common.actions.close")}
      className={cn("text-muted-foreground hover:text-foreground", className)}
      {...props}
    >
      <X />
    </Button>
  );
}
