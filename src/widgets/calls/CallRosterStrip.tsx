import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { ulmera } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";

const shownPeople = 3;

type Props = {
  roster: readonly CallParticipant[];
  isSelected?: boolean;
  className?: string;
};

/** Who is in the call, in the width of a picture. */
export function CallRosterStrip({ roster, isSelected = false, className }: Props) {
  return (
    <div
      className={cn(
        "popup-motion flex w-16.5 justify-center rounded-bl-xl pb-2",
        isSelected && "bg-primary",
        className,
      )}
    >
      <AvatarStack
        more={roster.length - shownPeople}
        className="[&>.grid]:h-4 [&>.grid]:min-w-4 [&>.grid]:px-0.5 [&>.grid]:text-4xs"
      >
        {roster.slice(0, shownPeople).map(({ userId }) => (
          <Person key={uuidToString(userId)} userId={uuidToString(userId)} />
        ))}
      </AvatarStack>
    </div>
  );
}

function Person({ userId }: { userId: string | null }) {
  const user = useRow(ulmera().stores.users, userId);
  return <UserAvatar user={user} size="2xs" openProfile />;
}
