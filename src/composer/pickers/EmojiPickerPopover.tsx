import {
  type ComponentProps,
  cloneElement,
  type MouseEvent,
  type ReactElement,
  type RefObject,
  useState,
} from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import {
  ResponsivePopover,
  ResponsivePopoverAnchor,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";

type ContentProps = ComponentProps<typeof ResponsivePopoverContent>;

type EmojiPickerPopoverProps = Pick<
  ContentProps,
  "align" | "side" | "className" | "container" | "onCloseAutoFocus"
> & {
  /** The button that opens it. */
  children: ReactElement<{ onClick?: (event: MouseEvent) => void }>;
  /** What it stands beside instead of the button. */
  anchor?: RefObject<HTMLElement | null>;
  /** Only the button: its owner shows the emoji somewhere else while it is open. */
  inline?: boolean;
  onEmojiSelect: (emoji: string) => void;
  closeOnEmoji?: boolean;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
};

/** The emoji behind a button. */
export function EmojiPickerPopover({
  children,
  anchor,
  inline = false,
  onEmojiSelect,
  closeOnEmoji = false,
  open,
  onOpenChange,
  align = "end",
  side = "top",
  className,
  ...content
}: EmojiPickerPopoverProps) {
  const translate = useTranslate();
  const [isOwnOpen, setOwnOpen] = useState(false);
  const isOpen = open ?? isOwnOpen;
  const setOpen = (next: boolean) => {
    setOwnOpen(next);
    onOpenChange?.(next);
  };
  if (inline) return cloneElement(children, { onClick: () => setOpen(!isOpen) });
  return (
    <ResponsivePopover open={isOpen} onOpenChange={setOpen}>
      {anchor && <ResponsivePopoverAnchor virtualRef={anchor as RefObject<HTMLElement>} />}
      <ResponsivePopoverTrigger asChild>{children}</ResponsivePopoverTrigger>
      <ResponsivePopoverContent
        label={translate("ulmera.middle.symbol.emoji")}
        align={align}
        side={side}
        sideOffset={8}
        className={cn("w-auto p-2.5", className)}
        // The emoji go into a text, which takes the focus for each of them.
        onFocusOutside={(event) => event.preventDefault()}
        {...content}
      >
        <EmojiPicker
          onSelect={(emoji) => {
            onEmojiSelect(emoji);
            if (closeOnEmoji) setOpen(false);
          }}
        />
      </ResponsivePopoverContent>
    </ResponsivePopover>
  );
}
