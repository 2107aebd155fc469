import type { ClientWork } from "@/client/tasks/client-work";
import { loadCallRoles } from "./call-roles";
import { watchIncomingCalls } from "./incoming-ring";
import { endCallsWithClient } from "./joining";
import { startCallObserver } from "./membership";
import { watchOutgoingRing } from "./outgoing-ring-end";
import { playRingtone } from "./ringtone";

/** The code of calls that the first screen can do without: it comes a moment later, in one piece. */
export { IncomingCallDialog } from "./IncomingCallDialog";
export { joinCallByLink } from "./joining";
export { leaveCall } from "./leaving";
export { resumeCall } from "./resuming";
export { enterCallOf } from "./starting";

const work = [
  endCallsWithClient,
  startCallObserver,
  loadCallRoles,
  watchIncomingCalls,
  watchOutgoingRing,
  playRingtone,
];

export const watchCalls: ClientWork = (client) => {
  const stops = work.map((start) => start(client));
  return () => {
    for (const stop of stops) stop();
  };
};
