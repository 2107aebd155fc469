import { ArrowLeft } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";

type PageHeaderProps = Omit<ComponentProps<"header">, "title"> & {
  title: ReactNode;
  subtitle?: ReactNode;
  /** Without it there is no back button. */
  onBack?: () => void;
  action?: ReactNode;
};

/** The bar at the top of a page that covers the screen of a phone. */
export function PageHeader({
  title,
  subtitle,
  onBack,
  action,
  className,
  ...props
}: PageHeaderProps) {
  const translate = useTranslate();
  return (
    <header
      data-slot="page-header"
      className={cn(
        "flex h-14 shrink-0 items-center gap-2 border-border border-b pr-[max(0.5rem,var(--safe-right))] pl-[max(0.5rem,var(--safe-left))]",
        className,
      )}
      {...props}
    >
      {onBack ? (
        <IconButton
          icon={<ArrowLeft />}
          aria-label={translate("ulmera.common.actions.back")}
          onClick={onBack}
        />
      ) : (
        <span className="size-10 shrink-0" />
      )}
      <div className="min-w-0 flex-1 text-center">
        <div className="truncate font-bold font-title text-base">{title}</div>
        {subtitle && <div className="truncate text-muted-foreground text-xs">{subtitle}</div>}
      </div>
      {action ?? <span className="size-10 shrink-0" />}
    </header>
  );
}

/** The main action of a page, such as "Save", at the end of its header. */
export function PageHeaderAction({ className, ...props }: ComponentProps<typeof Button>) {
  return (
    <Button
      data-slot="page-header-action"
      variant="ghost"
      className={cn("h-10 px-2 text-primary-text", className)}
      {...props}
    />
  );
}
