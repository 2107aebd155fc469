import { useState } from "react";
import { FloatingCallWindow, MinimizedCallCard } from "@/calls/small/entry";
import { CallMinimizedMode, callStateStore, setCallMinimized } from "@/derived/calls/call-session";
import { useValue } from "@/lib/store/hooks";

/** A small call above the footer of the list, or in a window: its own buttons say where. */
export default function Small() {
  const isFloating = useValue(callStateStore).minimizedMode === CallMinimizedMode.Floating;
  const [dock, setDock] = useState<HTMLElement | null>(null);
  const [container, setContainer] = useState<HTMLElement | null>(null);
  return (
    <div className="flex h-(--app-h) items-end p-2">
      <div className="floating-island w-91 overflow-hidden rounded-2xl">
        <div id="sidebar-call-dock" ref={setDock} />
        <p className="p-4">…</p>
      </div>
      <FloatingCallWindow active={isFloating} containerRefCallback={setContainer} />
      <MinimizedCallCard
        title={"Lantern launch"}
        container={isFloating ? container : dock}
        onMaximize={() => setCallMinimized(false)}
        onLeave={() => globalThis.madeUpCall.call.room.disconnect()}
      />
    </div>
  );
}
