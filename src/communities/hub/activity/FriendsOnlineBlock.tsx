/*
 * Shows who is online among the users this client knows, or an invitation when nobody is. Three
 * lists come out of the stores: people online now, contacts, and other people known from chats.
 * Their union is what usePresenceOf follows and what useIsPresenceKnown checks, while the grid
 * itself is drawn only from those online. As long as presence isn't known, an empty list shows
 * blank space instead of the invitation, so the card doesn't claim too early that nobody is there.
 */
import { type User, UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { Link, Users } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { type ClientStores, ulmera } from "@/client/current-client";
import { contactsByName } from "@/derived/people/contacts";
import { openProfilePeek } from "@/derived/people/profile-peek";
import { usePresenceOf } from "@/derived/people/use-presence-of";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { copyHandleLink } from "@/shell/links/copy-link";
import { displayNameOr } from "@/text/names";
import { handleLink } from "@/text/share-links";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SyncPhase } from "@/wire/phases";
import { InviteFriendsButton } from "../HubHeaderActions";
import { HubBlockCard } from "./HubBlockCard";

/**
 * The rest is summed up in a last cell: with 15 online, 12 are drawn and the cell says +3, while
 * the header still counts 15.
 */
const shownPeople = 12;
/** Of those who are no contacts. Whoever is on screen elsewhere has to be followed, too. */
const mostOthers = 50;

/**
 * Applied to the online list and to the others, but not to what contactsByName returns.
 */
const isPerson = ({ kind, deleted }: User) => kind !== UserKind.BOT && !deleted;

/** People of the user's chats: colleagues in a group needn't be contacts. */
function othersKnown({ users, contacts, selfId }: ClientStores): User[] {
  // The filter runs before the cut, so bots, contacts and the user's own row don't use up any of
  // the 50 places.
  const others = [...users.entries()].filter(
    ([id, user]) => isPerson(user) && id !== selfId.get() && !contacts.has(id),
  );
  // Which 50 remain depends on the order in which the users store yields its entries; nothing
  // ranks them.
  return others.slice(0, mostOthers).map(([, user]) => user);
}

function peopleOnline({ presence, users, selfId }: ClientStores): User[] {
  // Returning an empty array from flatMap drops the entry, so lookup and filter happen in one
  // pass. An online id without a row in users is left out until a later derivation finds one.
  const people = [...presence.entries()].flatMap(([id, { isOnline }]) => {
    const user = isOnline && id !== selfId.get() ? users.get(id) : undefined;
    return user && isPerson(user) ? user : [];
  });
  // One collator serves the whole sort and follows the current language. The sort works in place,
  // which is fine here because flatMap has just made the array.
  const { compare } = new Intl.Collator(currentLanguage());
  return people.sort((a, b) => compare(displayNameOr(a, ""), displayNameOr(b, "")));
}

/** Longer than an answer takes: without a line there is none. */
const answerMs = 3000;

/** Whether it is known of these people if they are online. */
function useIsPresenceKnown(people: readonly User[]): boolean {
  const { presence, syncPhase } = ulmera().stores;
  const [isOverdue, setOverdue] = useState(false);
  // Runs once per mount. Later changes of the people don't restart the wait, so once it has passed
  // the answer stays true for as long as the block is mounted.
  useEffect(() => {
    const timer = setTimeout(() => setOverdue(true), answerMs);
    return () => clearTimeout(timer);
  }, []);
  // With nobody to follow, every() is true at once, so presence counts as known as soon as the
  // phase is Live.
  const isKnown = useDerived(
    () =>
      // Before that nobody knows who the people are.
      syncPhase.get() === SyncPhase.Live &&
      people.every(({ id }) => presence.has(uuidToString(id) ?? "")),
    [people, presence, syncPhase],
  );
  // A single person without a presence line would keep isKnown false for good; the deadline lets
  // the invitation appear all the same.
  return isKnown || isOverdue;
}

export function FriendsOnlineBlock() {
  const translate = useTranslate();
  const { stores } = ulmera();
  // The derivation builds a new array on each run. Comparing by isSameList lets the former array
  // stand while its members are the same, so the memo below and what depends on it don't change
  // with every presence update.
  const people = useDerived(() => peopleOnline(stores), [stores], isSameList);
  const contacts = useValue(contactsByName(ulmera()));
  const others = useDerived(() => othersKnown(stores), [stores], isSameList);
  // Nobody else may be following those who were there when they were last seen.
  const followed = useMemo(
    () => [...new Set([...people, ...contacts, ...others])],
    [people, contacts, others],
  );
  // The Set above removes duplicates by object, not by id. People who are online are in the list
  // as well, so somebody beyond the first 50 others is still followed while online.
  usePresenceOf(followed.map(({ id }) => uuidToString(id) ?? ""));
  const isKnown = useIsPresenceKnown(followed);
  // Negative with fewer than twelve people, and zero with exactly twelve; the extra cell is drawn
  // only above zero.
  const left = people.length - shownPeople;
  return (
    <HubBlockCard
      title={translate("ulmera.hub.home.friendsOnline")}
      icon={<Users />}
      count={people.length}
    >
      {people.length === 0 ? (
        // As tall as a row of people.
        isKnown ? (
          <InviteCard />
        ) : (
          <div className="h-19.5" />
        )
      ) : (
        <div className="grid grid-cols-[repeat(auto-fill,minmax(4.5rem,1fr))] gap-1">
          {people.slice(0, shownPeople).map((user) => (
            <Person key={uuidToString(user.id)} user={user} />
          ))}
          {left > 0 && (
            <span className="grid place-items-center font-semibold text-muted-foreground text-sm">
              +{left}
            </span>
          )}
        </div>
      )}
    </HubBlockCard>
  );
}

function Person({ user }: { user: User }) {
  // May be undefined if the id doesn't convert; the click then does nothing.
  const id = uuidToString(user.id);
  return (
    <button
      type="button"
      onClick={() => id && openProfilePeek(id)}
      className={cn(
        "grid min-w-0 justify-items-center gap-1.5 rounded-xl px-1 py-2 hover:bg-tint-hover",
        focusRing,
      )}
    >
      <UserAvatar user={user} size="row" showPresence />
      <span className="w-full truncate text-center text-xs">{displayNameOr(user, "")}</span>
    </button>
  );
}

/** Nobody is there: the user can bring somebody. */
function InviteCard() {
  const translate = useTranslate();
  const { users, selfId } = ulmera().stores;
  // Read through hooks, so the link button can appear once the user's own row has a handle. It
  // also needs handleLink to yield a link; without one only the invite button is offered. If
  // neither button draws anything, the empty:hidden class takes the row and its margin away.
  const handle = useRow(users, useValue(selfId))?.handle;
  return (
    <div className="rounded-xl bg-tint-hover p-4 text-sm">
      <p className="font-semibold">{translate("ulmera.hub.home.inviteTitle")}</p>
      <p className="mt-0.5 text-pretty text-muted-foreground">
        {translate("ulmera.hub.home.onlineEmpty")}
      </p>
      <div className="mt-3 flex flex-wrap gap-2 empty:hidden">
        <InviteFriendsButton />
        {handle && handleLink(handle) && (
          <Button variant="outline" size="sm" onClick={() => void copyHandleLink(handle)}>
            <Link />
            {translate("ulmera.hub.home.copyMyLink")}
          </Button>
        )}
      </div>
    </div>
  );
}
