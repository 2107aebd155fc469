/*
 * Greets the user with the first word of their name and the part of the day, which follows the
 * minute clock while the page stands open.
 */
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { displayNameOr, firstWord } from "@/text/names";
import { recordOf } from "@/text/records";

/** How people greet at an hour of the day. */
export function timeOfDay(hour: number): "morning" | "day" | "evening" | "night" {
  // Night reaches over midnight, so both its ends are tested here: 23 and 4 are night, 5 is not.
  if (hour < 5 || hour >= 23) return "night";
  if (hour < 12) return "morning";
  return hour < 17 ? "day" : "evening";
}

export function useGreeting(): string {
  const translate = useTranslate();
  const { users, selfId } = ulmera().stores;
  const name = useDerived(
    () => firstWord(displayNameOr(recordOf(users, selfId.get()), "")),
    [users, selfId],
  );
  const time = useDerived(() => timeOfDay(new Date(minuteClock.get()).getHours()), []);
  return translate(`ulmera.hub.home.greeting.${time}`, { name });
}
