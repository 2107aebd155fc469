/*
 * Lays a draggable strip over the top of a frameless window and places the news, feedback and
 * downloads buttons on it, plus window controls on Linux. Each of the three buttons subscribes to
 * its own source and hands label, icon and count to `TitleButton`, which positions it and, if it
 * has content, wraps it in a popover. The popover's open state lives in `TitleButton`, and its
 * content receives a `close` callback to end it. The platform flags decide the side and the
 * distances once, when the module loads.
 */
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { Bug, Download, Minus, Newspaper, Square, X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { clientAtom } from "@/client/current-client";
import { transfers } from "@/client/files/transfers";
import { useTranslate } from "@/i18n/i18n";
import { isFramelessWindow, isLinuxDesktop, isWindowsDesktop } from "@/lib/desktop";
import type { DesktopChannel } from "@/lib/desktop-channels";
import { useDerived, useValue } from "@/lib/store/hooks";
import { openFeedback } from "@/shell/requests/feedback";
import { useTaken } from "@/shell/requests/request";
import { Slot } from "@/shell/slots/slot";
import { titleBarNewsSlot } from "@/shell/slots/title-bar";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { Tooltip } from "@/ui/controls/Tooltip";
import { Popover, PopoverContent, PopoverTrigger } from "@/ui/menus/Popover";
import { DownloadsPanel } from "./DownloadsPanel";

/** The system's own buttons stand at the right, but on a Mac at the left. */
const hasButtonsRight = isWindowsDesktop || isLinuxDesktop;

/** The part of the window that the pointer moves it by: there is no frame of the system. */
const dragged = "[-webkit-app-region:drag]";
/**
 * Takes a button out of the drag region, where a press would move the window and not reach the
 * button.
 */
const pressed = "[-webkit-app-region:no-drag]";

/** How far from the side with the system's buttons, in pixels. */
const offsets = isWindowsDesktop
  ? { news: 138, feedback: 186, downloads: 234 }
  : isLinuxDesktop
    ? { news: 152, feedback: 200, downloads: 248 }
    : { news: 174, feedback: 126, downloads: 78 };

/**
 * The width `w-12` is 48 pixels at the usual root size, which equals the step between neighbouring
 * offsets, such as 138, 186 and 234. Change both together, or the buttons overlap or drift apart.
 */
const button =
  "grid h-(--titlebar-h) w-12 place-items-center text-muted-foreground transition-colors hover:bg-tint-hover hover:text-foreground data-[state=open]:bg-tint-hover data-[state=open]:text-foreground [&_svg]:size-4";

/** The top of a window without a frame, with the buttons that work in every part of the app. */
export function TitleBar() {
  // In a window with a system frame the buttons are not mounted at all, so their subscriptions do
  // not run either.
  if (!isFramelessWindow) return null;
  return (
    <>
      <div className={cn("fixed inset-x-0 top-0 z-(--level-titlebar) h-(--titlebar-h)", dragged)} />
      <NewsTitleButton />
      <FeedbackTitleButton />
      <DownloadsTitleButton />
      {isLinuxDesktop && <WindowControls />}
    </>
  );
}

/** They are the window's, not the page's: they work whatever lies over it, and close nothing there. */
function WindowControls() {
  // Builds one control from the channel it invokes. A rejected call is swallowed, so a failed
  // command does not surface as an unhandled rejection.
  const control = (channel: DesktopChannel, label: string, icon: ReactNode) => (
    <button
      type="button"
      aria-label={label}
      onClick={() => void invokeDesktop(channel).catch(() => {})}
      className={cn(
        button,
        pressed,
        channel === "window_close" && "hover:bg-destructive hover:text-destructive-foreground",
      )}
    >
      {icon}
    </button>
  );
  // `pointer-events-auto` keeps the controls clickable even when an element above them in the tree
  // has turned pointer events off.
  return (
    <div
      data-above-dialogs=""
      className="pointer-events-auto fixed top-0 right-0 z-(--level-window) flex"
    >
      {control("window_minimize", "Minimize", <Minus />)}
      {control("window_maximize_toggle", "Maximize", <Square className="size-3.5!" />)}
      {control("window_close", "Close", <X />)}
    </div>
  );
}

/**
 * `children` decides the kind of button: with it the button opens a popover, without it only
 * `onClick` acts. `place` is limited to the keys of `offsets`, so a new button needs a distance
 * for each platform.
 */
type TitleButtonProps = {
  place: keyof typeof offsets;
  label: string;
  icon: ReactNode;
  count?: number;
  onClick?: () => void;
  children?: (close: () => void) => ReactNode;
};

/**
 * The state hook runs before the early return, so the order of hooks stays the same with or
 * without `children`.
 */
function TitleButton({ place, label, icon, count = 0, onClick, children }: TitleButtonProps) {
  const [isOpen, setOpen] = useState(false);
  // The computed key picks the side: downloads on Windows gets `right: 234`, which React writes in
  // pixels.
  const face = (
    <button
      type="button"
      aria-label={label}
      onClick={onClick}
      style={{ [hasButtonsRight ? "right" : "left"]: offsets[place] }}
      className={cn("fixed top-0 z-(--level-titlebar)", button, pressed)}
    >
      <span className="relative">
        {icon}
        <CountBadge count={count} className="-top-2 -right-3 absolute h-4 min-w-4 px-1" />
      </span>
    </button>
  );
  // A plain button needs only its tooltip. In the popover form below, the tooltip loses its label
  // while the popover is open.
  if (!children) return <Tooltip label={label}>{face}</Tooltip>;
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <Tooltip label={isOpen ? undefined : label}>
        <PopoverTrigger asChild>{face}</PopoverTrigger>
      </Tooltip>
      <PopoverContent align={hasButtonsRight ? "end" : "start"} className="w-80 p-0">
        {children(() => setOpen(false))}
      </PopoverContent>
    </Popover>
  );
}

/**
 * Appears only with a current client and a filled news slot. The hooks stand before that check
 * because they must run on each render.
 */
function NewsTitleButton() {
  const translate = useTranslate();
  const client = useValue(clientAtom);
  // `client` is a dependency so that the count follows the store of a new client; without one it
  // is 0.
  const count = useDerived(() => client?.stores.newsUnread.get() ?? 0, [client]);
  const hasList = useValue(titleBarNewsSlot.filling) !== null;
  if (!client || !hasList) return null;
  return (
    <TitleButton
      place="news"
      label={translate("ulmera.app.news.button")}
      icon={<Newspaper />}
      count={count}
    >
      {(close) => (
        <div className="max-h-[min(24rem,60vh)] overflow-y-auto">
          <Slot of={titleBarNewsSlot} onClose={close} />
        </div>
      )}
    </TitleButton>
  );
}

/**
 * Shown only while `useTaken` yields a function to ask with, so there is no button that leads
 * nowhere. The request starts in the bug category.
 */
function FeedbackTitleButton() {
  const translate = useTranslate();
  const ask = useTaken(openFeedback);
  if (!ask) return null;
  return (
    <TitleButton
      place="feedback"
      label={translate("ulmera.app.feedback.entry")}
      icon={<Bug />}
      onClick={() => ask({ category: FeedbackCategory.BUG })}
    />
  );
}

/**
 * The badge counts active transfers alone, so it drops as they finish although their rows remain
 * in the panel.
 */
function DownloadsTitleButton() {
  const translate = useTranslate();
  const running = useDerived(
    () => [...transfers.values()].filter(({ state }) => state === "active").length,
    [],
  );
  return (
    <TitleButton
      place="downloads"
      label={translate("ulmera.left.downloads.title")}
      icon={<Download />}
      count={running}
    >
      {(close) => <DownloadsPanel onClose={close} />}
    </TitleButton>
  );
}
