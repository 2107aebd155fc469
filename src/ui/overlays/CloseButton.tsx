import { X } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";

/** The small cross in the corner of a dialog or sheet. */
export function CloseButton({ className, ...props }: ComponentProps<typeof Button>) {
  const translate = useTranslate();
  return (
    <Primitive.Close asChild>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={translate("common.actions.close")}
        className={cn("absolute text-muted-foreground hover:text-foreground", className)}
        {...props}
      >
        <X />
      </Button>
    </Primitive.Close>
  );
}
