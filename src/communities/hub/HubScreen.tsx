/*
 * Puts the first page together from frame, header actions, strips and one of two contents, chosen
 * by app mode. The frame stands outside `PartPlace`, so the header and the strips don't depend on
 * the content being loaded.
 */
import { useUpcomingAgenda } from "@/derived/events/use-agenda";
import { useAppModeFeatures } from "@/shell/app-mode";
import { PartPlace } from "@/shell/lazy-part";
import { NowPlayingStrip } from "@/widgets/audio-player/NowPlayingStrip";
import { HubFrame } from "./HubFrame";
import { HubHeaderActions } from "./HubHeaderActions";
import { HubLiveStrip } from "./HubLiveStrip";
import { ActivityHub, HomeHub } from "./halves";

/** The first page of the day: who waits, what is next, what is new. */
export function HubScreen({ onBack }: { onBack?: () => void }) {
  const { hasHubCalendar } = useAppModeFeatures();
  // Read in both modes: the strip needs the items even where `ActivityHub` gets none. `HomeHub`
  // receives the same list, so the two agree.
  const { items } = useUpcomingAgenda();
  return (
    <HubFrame
      onBack={onBack}
      actions={<HubHeaderActions />}
      below={
        <>
          <HubLiveStrip items={items} />
          <NowPlayingStrip />
        </>
      }
    >
      <PartPlace>{hasHubCalendar ? <HomeHub items={items} /> : <ActivityHub />}</PartPlace>
    </HubFrame>
  );
}
