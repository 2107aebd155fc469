/*
 * Plans three chat meetings for the demo and has the people in them answer. Each goes through the
 * meet helper, which hands story.at a step that creates the event as its host and then sends the
 * answers. The talks come in from the caller, and their chat ids are read inside the steps rather
 * than while the meetings are being set up. A separate step runs the reminders for the recording.
 */
import { RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import { dayMs, minuteMs } from "@/lib/durations";
import type { Engine } from "../../core/engine";
import { remindOfDue } from "../../events/reminders";
import type { Person } from "../cast";
import { refOf, type Talk } from "../talk";
import type { World } from "../world";

const WEEK_MS = 7 * dayMs;

type Answer = readonly [RsvpStatus, ...Person[]];
/**
 * The fields go into the event request under their own names, except startsAt and picture, which
 * meet converts first.
 */
type Meeting = {
  title: string;
  description: string;
  startsAt: number;
  durationMin: number;
  rrule?: string;
  picture?: Parameters<typeof refOf>[0];
};

/** Later today, as long as people are awake then; else tomorrow before noon. */
function soon({ story }: World): number {
  // At 14:50 this gives 16:50, rounded down to 16:45. At 18:10 it gives 20:10, which is no longer
  // daytime, so the meeting moves to 11:00 tomorrow.
  const date = new Date(story.now + 120 * minuteMs);
  const isDaytime = date.getHours() >= 10 && date.getHours() < 20;
  if (!isDaytime) return story.day(-1, "11:00");
  return date.setMinutes(Math.floor(date.getMinutes() / 15) * 15, 0, 0);
}

/** What people meet for: every week, in two days, and yesterday. */
export function tellMeetings(
  engine: Engine,
  world: World,
  { launch, lunch, emily }: Record<"launch" | "lunch" | "emily", Talk>,
): void {
  const { story, stock, cast } = world;
  const { anna, oleg, vera, marina, leo, nina } = cast;
  const { day, ago } = story;
  const { GOING, MAYBE, DECLINED } = RsvpStatus;

  const meet = (time: number, talk: Talk, host: Person, meeting: Meeting, ...answers: Answer[]) =>
    story.at(time, async () => {
      const { startsAt, picture, ...fields } = meeting;
      const { event } = await host.call.event.upsertEvent({
        ...fields,
        chatId: talk.chatId,
        callId: talk.chat.callId,
        startsAtMs: BigInt(startsAt),
        timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
        coverFile: picture && refOf(picture),
      });
      // Answers need the id of the new event, so they wait for it in the same step, and each
      // person answers through their own client.
      for (const [status, ...people] of answers) {
        for (const { call } of people) await call.event.setRsvp({ eventId: event?.id, status });
      }
    });

  // The series starts two weeks before the time from soon, so its third weekly meeting falls
  // exactly on that time.
  const weekly = {
    title: "Планёрка запуска",
    description: "Что готово, что горит и кто приносит печенье",
    startsAt: soon(world) - 2 * WEEK_MS,
    durationMin: 45,
    rrule: "FREQ=WEEKLY",
  };
  meet(day(11, "12:00"), launch, anna, weekly, [GOING, anna, oleg, vera], [MAYBE, marina]);

  const recording = {
    title: "Recording, day one",
    description: "Stops one to four. Bring a quiet jacket, the loud one is on every take",
    startsAt: day(1, "15:00"),
    durationMin: 90,
  };
  meet(day(3, "16:00"), emily, cast.emily, recording, [GOING, cast.emily, anna]);
  // Fifteen minutes before the recording starts at 15:00. Array.from goes through the whole
  // result, and the clock is read when the step runs.
  story.at(day(1, "14:45"), () => Array.from(remindOfDue(engine, engine.clock.now())));

  const safari = {
    title: "Soup safari",
    description: "Three places, one bowl each. We start where the dumplings are",
    startsAt: day(-2, "12:30"),
    durationMin: 120,
    picture: stock.photos.roofs,
  };
  meet(ago(72), lunch, leo, safari, [GOING, leo, nina, cast.emily], [DECLINED, marina]);
}
