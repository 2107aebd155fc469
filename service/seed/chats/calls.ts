/*
 * Plays calls by queueing a join and a leave for each person, with times in milliseconds.
 */
import { minuteMs } from "@/lib/durations";
import type { Person } from "../cast";
import type { Talk } from "../talk";
import type { World } from "../world";

/** People call one another: a long talk, a missed call, and a round with everybody. */
export function tellCalls(
  { story, cast }: World,
  { launch, oleg, marina }: Record<"launch" | "oleg" | "marina", Talk>,
): void {
  const { anna, vera } = cast;
  const { day, ago } = story;
  // With 24 minutes from 17:00:00, three people join at :00, :08 and :16 and leave at 17:24:00,
  // :03 and :06. A very short call with many people would put a leave before its join.
  const call = (start: number, talk: Talk, minutes: number, ...people: readonly Person[]) => {
    people.forEach(({ call: { call } }, index) => {
      // Built when the step runs, since the chat is not there earlier.
      const request = () => ({ callId: talk.chat.callId });
      story.at(start + index * 8000, () => call.joinCall(request()));
      story.at(start + minutes * minuteMs + index * 3000, () => call.leaveCall(request()));
    });
  };
  call(day(6, "17:00"), launch, 24, anna, cast.oleg, vera);
  call(day(5, "21:20"), oleg, 17, cast.oleg, anna);
  // 0.75 minutes is 45 seconds, and nobody else joins.
  call(ago(118), marina, 0.75, cast.marina);
}
