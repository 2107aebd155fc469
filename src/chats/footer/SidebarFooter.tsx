/*
 * Builds the footer island below the chat list, stacking connection, notifications, games,
 * updates, the invitation and the user's own line. One shared flag says whether the notification
 * centre is open, and the window size decides whether it appears inside the island or as a dialog.
 * The bell in OwnLine toggles that flag, and both forms of the centre write back to it when
 * closed. The optional strips slide in above OwnLine, which stays at the bottom.
 */
import { Settings } from "lucide-react";
import { useRef } from "react";
import { ulmera } from "@/client/current-client";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { useTranslate } from "@/i18n/i18n";
import { hasDesktopBridge } from "@/lib/desktop";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { useAppModeFeatures } from "@/shell/app-mode";
import { isUpdateStripVisible, updaterState } from "@/shell/desktop/updates";
import { PartPlace } from "@/shell/lazy-part";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";
import {
  notificationsPanelOpen,
  setNotificationsPanelOpen,
  toggleNotificationsPanel,
} from "@/shell/notifications/panel";
import { activeCustomStatus } from "@/text/presence";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { focusRing } from "@/ui/controls/styles";
import { useEscape } from "@/ui/history/escape";
import { goesOnHere } from "@/ui/overlays/focus-trail";
import { useGoOnHere } from "@/ui/overlays/use-go-on-here";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UpdateStatusStrip } from "@/widgets/updates/UpdateStatusStrip";
import { NotificationBell, NotificationsDialog, NotificationsPanel } from "../bell/entry";
import { InviteFriendCard } from "../invite/entry";
import { ConnectionStrip } from "./ConnectionStrip";
import { RunningGames } from "./loaded-parts";
import { SlideIn } from "./SlideIn";
import { StatusPopover } from "./StatusPopover";

/**
 * Defined outside the components, so Escape and the panel share one function that stays the same
 * between renders.
 */
const closeCentre = () => setNotificationsPanelOpen(false);

/** What concerns the user and the app rather than a chat, below the list. */
export function SidebarFooter({ isInitialSyncing = false }: { isInitialSyncing?: boolean }) {
  const isCompact = useWindowSizeClass() === "compact";
  const isCentreOpen = useValue(notificationsPanelOpen);
  // Games appear only with both the desktop bridge and this feature of the app mode; otherwise
  // RunningGames is not rendered at all.
  const { hasGameDetection } = useAppModeFeatures();
  // The inline and the dialog form exclude each other, as one needs a window that is not compact
  // and the other a compact one. If the window is resized while the centre is open, the flag stays
  // true and the centre moves from one form to the other.
  const isInline = isCentreOpen && !isCompact;
  // Escape is claimed only while the centre is inline; in a compact window this handler is
  // inactive and the dialog reports its closing through onOpenChange.
  useEscape("rightPanel", isInline, closeCentre);
  return (
    <footer className="p-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]">
      <div className="floating-island overflow-hidden rounded-2xl [--on:hsl(var(--island))]">
        {/* A running call that was made small lies here. */}
        <div id="sidebar-call-dock" className="empty:hidden" />
        <ConnectionStrip isInitialSyncing={isInitialSyncing} />
        <SlideIn open={isInline} ms={220}>
          <NotificationCentre />
        </SlideIn>
        {hasDesktopBridge && hasGameDetection && (
          <PartPlace>
            <RunningGames />
          </PartPlace>
        )}
        <SlideIn open={isUpdateStripVisible(useValue(updaterState))} ms={220}>
          <UpdateStatusStrip />
        </SlideIn>
        <InviteFriendCard />
        <OwnLine isCentreOpen={isCentreOpen} />
      </div>
      <NotificationsDialog
        open={isCentreOpen && isCompact}
        onOpenChange={setNotificationsPanelOpen}
      />
    </footer>
  );
}

/** It stands before the bell that opens it. */
function NotificationCentre() {
  const t = useTranslate();
  // Refers to the section, whose tabIndex of -1 lets it take focus from code without becoming a
  // stop for the Tab key. It comes earlier in the page than the bell, so moving on from the bell
  // would not lead into it.
  const centre = useRef<HTMLElement>(null);
  useGoOnHere(centre);
  return (
    <section
      ref={centre}
      tabIndex={-1}
      aria-label={t("ulmera.left.notifications.title")}
      className="border-border border-b outline-hidden"
    >
      <NotificationsPanel onClose={closeCentre} />
    </section>
  );
}

/** Who is signed in, the bell and the way to the settings. */
function OwnLine({ isCentreOpen }: { isCentreOpen: boolean }) {
  const t = useTranslate();
  const { stores } = ulmera();
  const selfId = useValue(stores.selfId);
  // The row can be missing while selfId is already known, so the name falls back to "..." until it
  // arrives. The button depends on selfId alone and does nothing without it.
  const me = useRow(stores.users, selfId);
  const status = useDerived(() => {
    const own = activeCustomStatus(me);
    // A custom status counts only if it has text, and then takes the place of the handle: "🎧" with
    // "Focus" gives "🎧 Focus". With an empty emoji the trim removes the leading space.
    if (own?.text) return `${own.emoji} ${own.text}`.trim();
    // With neither a status nor a handle the result is empty, and the second line is left out.
    return me?.handle ? `@${me.handle}` : "";
  }, [me]);
  return (
    <div className="flex h-13 items-center gap-2.5 pr-2 pl-3">
      <StatusPopover me={me} />
      <button
        type="button"
        onClick={() => selfId && openProfilePeek(selfId)}
        className={cn("flex min-w-0 flex-1 flex-col rounded-md text-left text-sm", focusRing)}
      >
        {me ? <DisplayName user={me} className="w-full font-semibold" /> : "..."}
        {status && <span className="w-full truncate text-muted-foreground text-xs">{status}</span>}
      </button>
      <span className="flex">
        <NotificationBell open={isCentreOpen} onToggle={toggleNotificationsPanel} />
        <IconButton
          icon={<Settings />}
          title={t("ulmera.settings.title")}
          effect="rotate"
          {...goesOnHere}
          onClick={() => setSettingsOpen(true)}
        />
      </span>
    </div>
  );
}
