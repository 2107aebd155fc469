import { ArrowLeft, House } from "lucide-react";
import { useUpcomingAgenda } from "@/derived/events/use-agenda";
import { useTranslate } from "@/i18n/i18n";
import { useAppModeFeatures } from "@/shell/app-mode";
import { IconButton } from "@/ui/controls/IconButton";
import { IconTile } from "@/ui/controls/IconTile";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { NowPlayingStrip } from "@/widgets/audio-player/NowPlayingStrip";
import { ActivityHub } from "./activity/ActivityHub";
import { HubHeaderActions } from "./HubHeaderActions";
import { HubLiveStrip } from "./HubLiveStrip";
import { HomeHub } from "./home/HomeHub";

/** The first page of the day: who waits, what is next, what is new. */
export function HubScreen({ onBack }: { onBack?: () => void }) {
  const translate = useTranslate();
  const { hasHubCalendar } = useAppModeFeatures();
  const { items } = useUpcomingAgenda();
  return (
    <section
      aria-label={translate("ulmera.hub.title")}
      className="@container flex min-h-0 min-w-0 flex-1 flex-col [--on:hsl(var(--chat-background))]"
    >
      <IslandHeader
        floating
        className="shrink-0"
        below={
          <>
            <HubLiveStrip items={items} />
            <NowPlayingStrip />
          </>
        }
      >
        {onBack && (
          <IconButton
            icon={<ArrowLeft />}
            aria-label={translate("ulmera.hub.back")}
            onClick={onBack}
            className="-mr-1"
          />
        )}
        <IconTile icon={<House />} size="md" variant="primary" className={onBack ? "" : "ml-1"} />
        <div className="min-w-0 flex-1">
          <h1 className="truncate font-bold font-title text-base leading-5">
            {translate("ulmera.hub.title")}
          </h1>
          <p className="truncate text-muted-foreground text-xs">
            {translate(hasHubCalendar ? "ulmera.hub.subtitle" : "ulmera.hub.activity.subtitle")}
          </p>
        </div>
        <HubHeaderActions />
      </IslandHeader>
      {hasHubCalendar ? <HomeHub items={items} /> : <ActivityHub />}
    </section>
  );
}
