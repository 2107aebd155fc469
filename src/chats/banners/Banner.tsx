import { X } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";

type Props = {
  text: string;
  action: string;
  onAction: () => void;
  onDismiss: () => void;
  className?: string;
  children?: ReactNode;
};

/** An offer above the list of chats, which can be turned down. */
export function Banner({ text, action, onAction, onDismiss, className, children }: Props) {
  const t = useTranslate();
  return (
    <div
      role="status"
      className={cn(
        "flex shrink-0 flex-wrap items-center gap-1.5 rounded-xl bg-tint-rest py-1.5 pr-1 pl-3 text-[0.8125rem] leading-[1.125rem]",
        className,
      )}
    >
      {/* Large text takes a line of its own: beside the buttons it would be a narrow column. */}
      <p className="min-w-0 flex-[1_1_9rem] text-pretty">{text}</p>
      <span className="ml-auto flex items-center gap-1.5">
        <Button variant="soft" size="xs" onClick={onAction}>
          {action}
        </Button>
        <IconButton icon={<X />} size="sm" title={t("ulmera.common.dismiss")} onClick={onDismiss} />
      </span>
      {children}
    </div>
  );
}
