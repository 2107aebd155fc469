/*
 * Draws the outer section of the hub: a floating header with title and subtitle, and the page
 * content beneath it. What varies comes in through props, while the app mode picks the subtitle.
 * The section is a container for size queries, so parts inside can adapt to its width instead of
 * that of the window.
 */
import { ArrowLeft, House } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useAppModeFeatures } from "@/shell/app-mode";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { IconTile } from "@/ui/controls/IconTile";
import { IslandHeader } from "@/ui/controls/IslandHeader";

/**
 * Without `onBack` there is no back button, and the house tile gets a small left margin in its
 * place.
 */
type Props = {
  /** On phones, where it lies over the list of chats. */
  onBack?: () => void;
  /**
   * Stands at the end of the header, after the title, which truncates to make room.
   */
  actions?: ReactNode;
  /** Strips under the head. */
  below?: ReactNode;
  /**
   * Follows the header in a flex column with `min-h-0`, so content that should scroll has to bring
   * its own scroll area.
   */
  children: ReactNode;
};

/** The first page with its head, which is there while the rest still loads. */
export function HubFrame({ onBack, actions, below, children }: Props) {
  const translate = useTranslate();
  const { hasHubCalendar } = useAppModeFeatures();
  return (
    <section
      aria-label={translate("ulmera.hub.title")}
      className="@container flex min-h-0 min-w-0 flex-1 flex-col [--on:hsl(var(--chat-background))]"
    >
      <IslandHeader floating className="shrink-0" below={below}>
        {onBack && (
          <IconButton
            icon={<ArrowLeft />}
            aria-label={translate("ulmera.hub.back")}
            onClick={onBack}
            className="-mr-1"
          />
        )}
        <IconTile
          icon={<House />}
          size="md"
          variant="primary"
          className={cn("@max-[20rem]:hidden", !onBack && "ml-1")}
        />
        <div className="min-w-0 flex-1 @max-[20rem]:pl-1">
          <h1 className="truncate font-bold font-title text-base leading-5">
            {translate("ulmera.hub.title")}
          </h1>
          <p className="truncate text-muted-foreground text-xs">
            {translate(hasHubCalendar ? "ulmera.hub.subtitle" : "ulmera.hub.activity.subtitle")}
          </p>
        </div>
        {actions}
      </IslandHeader>
      {children}
    </section>
  );
}
