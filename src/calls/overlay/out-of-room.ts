/*
 * Passes the end of a call on to the session. The user's own hang-up goes to `leaveCall`; the end
 * of a media room is sorted by its reason and goes to `reportEnd`, unless this page ended it.
 * Neither path waits for the session's answer.
 */
import { disconnectReasons } from "@/media/media-room";
import { pageLog } from "@/telemetry/page-log";
import type { RoomEnd } from "../room/entry";
import { type CallEnd, leaveCall, reportEnd } from "../session/entry";

const log = (message: string, fields: object) =>
  pageLog("web", "info", `[CallOverlay] ${message}`, { ...fields });

/** Ends the call for the user, who said so. */
export function leaveFromOverlay(instanceId: string | null): void {
  log("Disconnected", { instanceId });
  void leaveCall(instanceId);
}

const saidBy = new Map<number, CallEnd>([
  [disconnectReasons.participantRemoved, "removed"],
  [disconnectReasons.roomDeleted, "deleted"],
]);

/** Reports what it means for a session that its media room is over. */
export function outOfRoom(instanceId: string | null, { reason, wasIn }: RoomEnd): void {
  const { clientInitiated, duplicateIdentity } = disconnectReasons;
  if (reason === null || reason === clientInitiated) {
    log("Ignoring client-initiated room disconnect", { instanceId, reason });
  } else if (reason === duplicateIdentity) {
    log("Call taken over by another tab", { instanceId });
    void reportEnd("takenOver", instanceId);
  } else {
    log("Room disconnected remotely", { instanceId, reason });
    // A reason in the map wins whether or not the page got in. A connection timeout isn't in it,
    // so it gives `notLetIn` before entry and `lineLost` after.
    void reportEnd(saidBy.get(reason) ?? (wasIn ? "lineLost" : "notLetIn"), instanceId);
  }
}
