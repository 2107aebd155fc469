import { useEffect, useState } from "react";
import { CallMinimizedMode, callStateStore, setCallMinimized } from "@/derived/calls/call-session";
import { useValue } from "@/lib/store/hooks";
import { FloatingCallWindow } from "./FloatingCallWindow";
import { dockId, MinimizedCallCard } from "./MinimizedCallCard";

/** The list below a call in full may need a moment to come back. */
const dockComesMs = 200;

/** The place above the footer of the list. Without it the call goes on unseen. */
function useDock(): HTMLElement | null {
  const [dock, setDock] = useState(() => document.getElementById(dockId));
  useEffect(() => {
    if (dock) return;
    const timer = setTimeout(() => setDock(document.getElementById(dockId)), dockComesMs);
    return () => clearTimeout(timer);
  }, [dock]);
  return dock;
}

type Props = { title: string; onLeave: () => void };

/** A call that was made small, where the user wants it: above the footer of the list, or in a window. */
export function SmallCall(props: Props) {
  const { minimizedMode } = useValue(callStateStore);
  const card = { ...props, onMaximize: () => setCallMinimized(false) };
  return minimizedMode === CallMinimizedMode.Floating ? (
    <InWindow {...card} />
  ) : (
    <InDock {...card} />
  );
}

type CardProps = Props & { onMaximize: () => void };

const InDock = (card: CardProps) => <MinimizedCallCard {...card} container={useDock()} />;

function InWindow(card: CardProps) {
  const [content, setContent] = useState<HTMLElement | null>(null);
  return (
    <>
      <FloatingCallWindow active containerRefCallback={setContent} />
      <MinimizedCallCard {...card} container={content} />
    </>
  );
}
