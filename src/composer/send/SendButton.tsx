import { Check, SendHorizontal } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton, type IconButtonProps } from "@/ui/controls/IconButton";

type SendButtonProps = Omit<IconButtonProps, "icon"> & { isEditing: boolean };

/** Submits the composer's form. */
export function SendButton({ isEditing, ...props }: SendButtonProps) {
  const translate = useTranslate();
  return (
    <IconButton
      type="submit"
      variant="solid"
      shape="lg"
      icon={isEditing ? <Check /> : <SendHorizontal />}
      aria-label={translate("ulmera.middle.composer.send")}
      // The keyboard of a phone stays for the next message.
      onMouseDown={(event) => event.preventDefault()}
      {...props}
    />
  );
}
