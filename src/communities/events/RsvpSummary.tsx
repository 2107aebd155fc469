/*
 * Sums up the answers to an event in one line: a few pictures, how many go, some of their names if
 * wanted, and how many may come. The answers come from one store and are split by status; names
 * and pictures come from the users' store.
 */
import { type EventRsvp, RsvpStatus } from "@proto/ulmera/v1/domain/event_pb";
import type { ReactNode } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { displayName } from "@/text/names";
import { cn } from "@/ui/cn";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";

type Props = {
  eventId: string;
  /** How many of those who go are named. */
  names?: number;
  isPast?: boolean;
  /** Stands before it, when there is something to say. */
  leading?: ReactNode;
  className?: string;
};

/**
 * Limits only the pictures; the count in the text covers everyone who goes.
 */
const shownPictures = 5;

/**
 * An answer with another status or without a user id yields an empty array and so drops out.
 */
const idsWith = (rsvps: readonly EventRsvp[], status: RsvpStatus): string[] =>
  rsvps.flatMap((rsvp) => (rsvp.status === status ? (uuidToString(rsvp.userId) ?? []) : []));

/** Who goes; nothing at all while nobody does. */
export function RsvpSummary({ eventId, names = 0, isPast = false, leading, className }: Props) {
  const translate = useTranslate();
  const { eventRsvps, users } = ulmera().stores;
  const rsvps = useRow(eventRsvps, eventId) ?? [];
  const going = idsWith(rsvps, RsvpStatus.GOING);
  const maybe = idsWith(rsvps, RsvpStatus.MAYBE).length;
  // The lists of ids aren't named as dependencies because they follow from rsvps.
  const text = useDerived(() => {
    const parts: string[] = [];
    if (going.length > 0) {
      const key = isPast ? "ulmera.events.wentCount" : "ulmera.events.goingCount";
      const count = translate(key, { count: going.length });
      const named = going.slice(0, names).map((id) => displayName(users.get(id)));
      // With three going and names set to 2, this gives "A, B…"; the ellipsis appears only if
      // someone is left out.
      const list = `${named.join(", ")}${going.length > names ? "…" : ""}`;
      // Some languages have a colon in the count already.
      const joint = count.includes(":") ? " · " : ": ";
      parts.push(names > 0 ? `${count}${joint}${list}` : count);
    }
    if (maybe > 0) parts.push(translate("ulmera.events.maybeCount", { count: maybe }));
    return parts.join(" · ");
  }, [rsvps, names, isPast, translate]);
  // The text is empty only if nobody goes and nobody may come; then leading is dropped too. With
  // only maybes the line shows without pictures.
  if (!text) return null;
  return (
    <div className={cn("flex items-start gap-3.5", className)}>
      {leading}
      <div className="min-w-0 flex-1 leading-6">
        {going.length > 0 && (
          <AvatarStack className="mr-2 align-middle">
            {going.slice(0, shownPictures).map((id) => (
              <Person key={id} userId={id} />
            ))}
          </AvatarStack>
        )}
        <span className="align-middle">{text}</span>
      </div>
    </div>
  );
}

/**
 * A component of its own, since useRow is a hook and the number of people varies.
 */
const Person = ({ userId }: { userId: string }) => (
  <UserAvatar user={useRow(ulmera().stores.users, userId)} size="xs" openProfile />
);
