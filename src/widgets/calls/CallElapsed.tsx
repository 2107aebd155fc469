import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { useValue } from "@/lib/store/hooks";
import { unixSecondClock } from "@/lib/store/unix-second-clock";
import { formatPlayClock } from "@/text/clocks";

/** How long those who are in a call have been there, by the first of them: "3:07". */
export function CallElapsed({ roster }: { roster: readonly CallParticipant[] }) {
  const now = useValue(unixSecondClock);
  const joined = roster.map(({ joinedAtMs }) => Number(joinedAtMs) / 1000);
  const since = joined.length > 0 ? Math.min(...joined) : now;
  return <span className="tabular-nums">{formatPlayClock(now - since)}</span>;
}
