/*
 * Shows a person in one centred column: picture, name, handle, status, last-seen text and bio.
 * Handle, status and bio are left out when empty, while the last-seen line is always drawn. Status
 * and last-seen text are derived from stores, so they can change without a new user record.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { customStatusText, lastSeenText } from "@/text/presence";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/** All that a company's edition tells of a colleague. */
export function CompactProfileCard({ user }: { user: User }) {
  const { presence } = ulmera().stores;
  const userId = uuidToString(user.id) ?? "";
  // Reading the clock inside the derivation ties the text to it, so that the status is worked out
  // again as the minutes pass.
  const status = useDerived(() => customStatusText(user, minuteClock.get()), [user]);
  // lastSeenText gets whatever the store answers, so it has to cope with a person who has no
  // presence entry.
  const seen = useDerived(() => lastSeenText(presence.get(userId)), [presence, userId]);
  return (
    <div className="flex flex-col items-center gap-1.5 pt-3 text-center">
      <span className="mb-2 flex [&_[data-slot=avatar]]:rounded-[32%]">
        <UserAvatar user={user} size="2xl" showPresence />
      </span>
      <DisplayName user={user} badgeSize="md" className="max-w-full font-bold font-title text-xl" />
      {user.handle && <p className="text-primary-text">{`@${user.handle}`}</p>}
      {status && <p>{status}</p>}
      <p className="text-muted-foreground text-xs">{seen}</p>
      {user.bio && (
        <p className="mt-2 max-w-full whitespace-pre-wrap break-words text-sm">{user.bio}</p>
      )}
    </div>
  );
}
