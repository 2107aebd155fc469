import { Suspense, useEffect } from "react";
import { callStateStore } from "@/derived/calls/call-session";
import { useValue } from "@/lib/store/hooks";
import { CallSessionWiring, loadCallRoom, openCallRoom } from "../room/entry";
import { CallObserver } from "../stats/entry";
import { CallLayer } from "./CallLayer";
import { outOfRoom } from "./out-of-room";
import { PreparingCall } from "./PreparingCall";

/**
 * The page's call, above everything else. Its room lives as long as the session, through every change
 * of what is drawn.
 */
export function CallOverlay() {
  const { activeSession, instanceId, isConnecting } = useValue(callStateStore);

  useEffect(() => {
    if (isConnecting) loadCallRoom();
  }, [isConnecting]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each session has an instance of its own
  useEffect(() => {
    if (activeSession) return openCallRoom(activeSession, (end) => outOfRoom(instanceId, end));
  }, [instanceId]);

  if (!activeSession && !isConnecting) return null;
  return (
    <div className="pointer-events-none fixed inset-0 z-(--level-call)">
      {activeSession ? (
        <>
          <CallSessionWiring callId={activeSession.callId} />
          <CallObserver callId={activeSession.callId} />
          {/* What a view still has to load holds up neither the room nor its sound. */}
          <Suspense>
            <CallLayer session={activeSession} />
          </Suspense>
        </>
      ) : (
        <PreparingCall />
      )}
    </div>
  );
}
