import { ArrowLeft, type LucideIcon, X } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { useGoOnHere } from "@/ui/overlays/use-go-on-here";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";

type Props = {
  icon: LucideIcon;
  title: string;
  subtitle?: string;
  onClose: () => void;
  /** Closes at the right on a phone too. */
  hasNoBack?: boolean;
  /** Further buttons. */
  children?: ReactNode;
};

/** The head of a panel: what it shows, and the way out. */
export function PanelHeader({ icon: Icon, title, subtitle, onClose, hasNoBack, children }: Props) {
  const translate = useTranslate();
  const isCompact = useWindowSizeClass() === "compact";
  const hasBack = isCompact && !hasNoBack;
  const heading = useRef<HTMLHeadingElement>(null);
  // Beside the chat it stands behind the composer; on a phone it covers the button that opened it.
  useGoOnHere(heading, isCompact ? "body" : "main button");
  return (
    <IslandHeader
      floating={false}
      className="shrink-0"
      rowClassName={cn("gap-0.5 pr-4", hasBack ? "pl-2" : "pl-5")}
    >
      {hasBack && (
        <IconButton
          icon={<ArrowLeft />}
          aria-label={translate("common.actions.back")}
          onClick={onClose}
        />
      )}
      <Icon aria-hidden="true" className="size-5 shrink-0 text-muted-foreground" />
      <div className="ml-2.5 min-w-0 flex-1">
        <h2
          ref={heading}
          tabIndex={-1}
          className="truncate font-bold font-title text-base leading-snug outline-hidden"
        >
          {title}
        </h2>
        {subtitle && <p className="truncate text-muted-foreground text-xs">{subtitle}</p>}
      </div>
      {children}
      {!hasBack && (
        <IconButton icon={<X />} aria-label={translate("common.actions.close")} onClick={onClose} />
      )}
    </IslandHeader>
  );
}
