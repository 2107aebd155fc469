import { Check, SendHorizontal } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";

type SendButtonProps = { isEditing: boolean; disabled: boolean };

/** Submits the composer's form. */
export function SendButton({ isEditing, disabled }: SendButtonProps) {
  const translate = useTranslate();
  return (
    <IconButton
      type="submit"
      variant="solid"
      shape="lg"
      icon={isEditing ? <Check /> : <SendHorizontal />}
      aria-label={translate("ulmera.middle.composer.send")}
      disabled={disabled}
      // The keyboard of a phone stays for the next message.
      onMouseDown={(event) => event.preventDefault()}
    />
  );
}
