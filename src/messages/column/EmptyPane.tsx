/*
 * Fills the main column when there is no chat to draw: with the hub, with a hint to choose a chat,
 * or with a bare pane while a chat is awaited. The window's size decides whether there is a way
 * back, since a compact window has no list beside the column.
 */
import { MessageCircle } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { closeHub } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { hubSlot } from "@/shell/slots/hub";
import { Slot } from "@/shell/slots/slot";
import { EmptyState } from "@/ui/controls/EmptyState";
import { Island } from "@/ui/controls/Island";
import { PageHeader } from "@/ui/overlays/PageHeader";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { NowPlayingStrip } from "@/widgets/audio-player/NowPlayingStrip";

/** What stands in the main column while no chat does. */
export function EmptyPane({ isHubOpen }: { isHubOpen: boolean }) {
  // Undefined in a wider window, which leaves the header out of EmptyMiddle altogether.
  const onBack = useWindowSizeClass() === "compact" ? closeHub : undefined;
  const hasHub = useValue(hubSlot.filling) !== null;
  // An open hub that nothing fills would be a blank column, so the hint takes its place.
  if (isHubOpen && hasHub) return <Slot of={hubSlot} onBack={onBack} />;
  return <EmptyMiddle onBack={onBack} />;
}

/** In place of a chat that an address names, until the user's chats are there. */
export function ComingPane() {
  // Going back drops the awaited chat, so the user isn't held here until it arrives.
  const isCompact = useWindowSizeClass() === "compact";
  return (
    <div className="grain flex flex-1 flex-col">
      {isCompact && <PageHeader title="" onBack={() => selectChat(null)} />}
    </div>
  );
}

/**
 * The player strip is mounted even when nothing plays. Its island hides by CSS until a header
 * strip appears within it, so no empty frame is seen.
 */
function EmptyMiddle({ onBack }: { onBack?: () => void }) {
  const translate = useTranslate();
  return (
    <div className="grain flex flex-1 flex-col">
      {onBack && <PageHeader title={translate("common.appName")} onBack={onBack} />}
      <Island
        className="m-(--island-pad) not-has-[[data-slot=header-strip]]:hidden"
        innerClassName="p-0 [&_[data-slot=header-strip]]:border-t-0"
      >
        <NowPlayingStrip />
      </Island>
      <EmptyState
        className="m-auto"
        icon={<MessageCircle />}
        title={translate("ulmera.middle.column.selectOrCreate")}
      />
    </div>
  );
}
