import {
  callStateStore,
  endCallSessionLocally,
  wasCallLeftBySelf,
} from "@/derived/calls/call-session";
import { disconnectReasons } from "@/media/media-room";
import { pageLog } from "@/telemetry/page-log";
import { leaveCall, tellOfRemoval } from "../session/entry";

/** How long news of the roster may take, and the watcher of it. */
const rosterNewsMs = 1000;

const log = (message: string, fields: object) =>
  pageLog("web", "info", `[CallOverlay] ${message}`, { ...fields });

/** Ends the call for the user, who said so or has no way back into its room. */
export function leaveFromOverlay(instanceId: string | null): void {
  log("Disconnected", { instanceId });
  void leaveCall(instanceId);
}

/** What it means for a session that its media room is over. */
export function outOfRoom(instanceId: string | null, reason: number | null): void {
  const { activeSession, instanceId: current, isConnecting } = callStateStore.get();
  // Whoever goes on to another call has left this one already, and sees it until the next one stands.
  const isOnTheWay = isConnecting && activeSession && wasCallLeftBySelf(activeSession.callId);
  const isOwnDoing = reason === null || reason === disconnectReasons.clientInitiated || isOnTheWay;
  // Somebody else may have ended the session because of the same thing, and said why.
  if (isOwnDoing || instanceId !== current) {
    log("Ignoring client-initiated room disconnect", { instanceId, reason });
    return;
  }
  if (reason === disconnectReasons.duplicateIdentity) {
    log("Call taken over by another tab", { instanceId });
    endCallSessionLocally(instanceId);
    return;
  }
  log("Room disconnected remotely", { instanceId, reason });
  if (reason === disconnectReasons.participantRemoved) {
    if (activeSession && !wasCallLeftBySelf(activeSession.callId)) tellOfRemoval(activeSession);
    leaveFromOverlay(instanceId);
    return;
  }
  // Somebody may have removed the user on the way in, where the room only refuses them or breaks off.
  // Then the roster ends the call, and says so.
  setTimeout(() => {
    if (callStateStore.get().instanceId === instanceId) leaveFromOverlay(instanceId);
  }, rosterNewsMs);
}
