import {
  type RefObject,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { isListKnown, LeftColumn } from "@/chats/entry";
import { isCallInFullStore } from "@/derived/calls/call-session";
import { useValue } from "@/lib/store/hooks";
import { MiddleColumn } from "@/messages/entry";
import { ClientPeerWorld } from "@/shell/ClientPeerWorld";
import { closeHub, closeSearch, navigationState } from "@/shell/navigation/navigation-state";
import { chatPeek, closeUserPeek, userPeek } from "@/shell/navigation/peeks";
import { closeRightPanel, rightPanel } from "@/shell/navigation/right-panel";
import { selectChat } from "@/shell/navigation/select-chat";
import type { AppRouter } from "@/shell/routes/app-route";
import { useRouterSync } from "@/shell/routes/use-router-sync";
import { hubSlot } from "@/shell/slots/hub";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { Slot } from "@/shell/slots/slot";
import { cn } from "@/ui/cn";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { useSwipeBack } from "@/ui/use-swipe-back";
import { roomMounts } from "./rooms";

/** On a phone the main panel lies over the list while there is something in it. */
function useMainPanel() {
  const isCompact = useWindowSizeClass() === "compact";
  const { selectedChatId, isHubOpen, content, searchScopeChatId, isCreatePeerOpen } =
    useValue(navigationState);
  const hasPeek = useValue(userPeek) !== null;
  const hasHub = useValue(hubSlot.filling) !== null;
  const isShown = isCompact && (selectedChatId !== null || (isHubOpen && hasHub) || hasPeek);
  // What the user looks for in a chat is listed in the left column.
  const isSearchAbove = isShown && content === "search" && searchScopeChatId !== null;
  const isSlidIn = isShown && !isSearchAbove && !isCreatePeerOpen;
  return { isCompact, isSlidIn, isSearchOnTop: isCompact && content === "search" && !isSlidIn };
}

function goBack(): void {
  if (userPeek.get()) closeUserPeek();
  else if (navigationState.get().selectedChatId !== null) selectChat(null);
  else closeHub();
}

const slideMs = 300;

/**
 * Nobody reaches what is covered. Said only when the page that covers it has come: the browser has to
 * look through all of its styles for that, which would hold the page up on its way.
 */
function useInert(area: RefObject<HTMLElement | null>, isCovered: boolean): void {
  const hasBegun = useRef(false);
  // Before anything that has just come asks for its size: the styles are worked out only once then.
  useInsertionEffect(() => {
    if (!isCovered && area.current) area.current.inert = false;
  }, [area, isCovered]);
  useLayoutEffect(() => {
    const say = () => {
      if (area.current) area.current.inert = isCovered;
    };
    const isSliding = isCovered && hasBegun.current;
    hasBegun.current = true;
    if (!isSliding) return say();
    const timer = setTimeout(say, slideMs);
    return () => clearTimeout(timer);
  }, [area, isCovered]);
}

/** Else people see that something is loading. */
const wholeWithinMs = 300;

/**
 * Whether the app can be seen: what it showed last is read from the disk in a moment, and its first
 * picture is a whole one then.
 */
function useIsWhole(): boolean {
  const isKnown = useValue(isListKnown);
  const [isOver, setOver] = useState(isKnown);
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), isKnown ? 0 : wholeWithinMs);
    return () => clearTimeout(timer);
  }, [isKnown]);
  return isKnown || isOver;
}

const slides =
  "transition-transform duration-300 ease-[cubic-bezier(0.32,0.72,0,1)] motion-reduce:transition-none";

/** The signed-in app: its columns, and the dialogs above them. */
export function AppShell({ router }: { router: AppRouter }) {
  const { isCompact, isSearchOnTop, isSlidIn } = useMainPanel();
  const columns = useRef<HTMLDivElement>(null);
  const left = useRef<HTMLDivElement>(null);
  const main = useRef<HTMLElement>(null);
  const hasPanel = useValue(rightPanel) !== null;
  const isPeeking = useValue(chatPeek) !== null;
  const isWhole = useIsWhole();
  useRouterSync(router);
  useHistoryLayer(isSearchOnTop, closeSearch);
  // The address of a chat that is only looked at doesn't name its panel.
  useHistoryLayer(isCompact && hasPanel && isPeeking, closeRightPanel);
  useSwipeBack({ enabled: isSlidIn, panelRef: main, underlayRef: left, onBack: goBack });
  useInert(columns, useValue(isCallInFullStore));
  useInert(left, isSlidIn);
  // On a phone the panel of a chat lies over it.
  useInert(main, isCompact && (!isSlidIn || hasPanel));
  useEffect(() => {
    const focused = document.activeElement;
    if (isSlidIn && focused instanceof HTMLElement && left.current?.contains(focused)) {
      focused.blur();
    }
  }, [isSlidIn]);

  // Both layouts are the same elements: a phone that is turned keeps what is written and loaded.
  return (
    <ClientPeerWorld>
      {/* Clipped, not hidden: the browser would scroll to a focused element beside the edge, for good. */}
      <div
        ref={columns}
        className={cn("relative flex h-(--app-h) w-full overflow-clip", !isWhole && "opacity-0")}
      >
        <div
          ref={left}
          className={cn(
            "flex min-h-0 shrink-0",
            isCompact && ["absolute inset-0", slides],
            isSlidIn && "transform-[translateX(-25%)]",
          )}
        >
          <LeftColumn />
        </div>
        <main
          ref={main}
          className={cn(
            "relative flex min-h-0 min-w-0 flex-1 bg-background",
            isCompact
              ? ["absolute inset-0 z-(--level-strip)", slides]
              : "pt-[calc(var(--titlebar-h)+var(--island-pad))] pr-(--island-pad) pb-(--island-pad)",
            isCompact && (isSlidIn ? "shadow-dialog" : "transform-[translateX(100%)]"),
          )}
        >
          <MiddleColumn />
          <Slot of={rightPanelSlot} />
        </main>
      </div>
      {roomMounts.map((Mount, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
        <Mount key={index} />
      ))}
    </ClientPeerWorld>
  );
}
