/*
 * Draws the first faces of a call's roster and tells `AvatarStack` how many people are left over.
 * The chosen width decides both how many faces fit and how large they are. Each face looks up its
 * own user by id.
 */
import type { CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { ulmera } from "@/client/current-client";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/** In the width of a picture, and of a row. */
const shownPeople = { narrow: 3, wide: 6 };

type Props = {
  roster: readonly CallParticipant[];
  isSelected?: boolean;
  width?: keyof typeof shownPeople;
  className?: string;
};

/** The faces of those who are in the call. */
export function CallRosterStrip({
  roster,
  isSelected = false,
  width = "narrow",
  className,
}: Props) {
  // Five people in a narrow strip give three faces and `more` 2; two people give two faces and
  // `more` -1.
  const count = shownPeople[width];
  return (
    <div
      className={cn(
        "popup-motion flex w-16.5 justify-center rounded-bl-xl pb-2",
        isSelected && "bg-primary",
        className,
      )}
    >
      <AvatarStack
        more={roster.length - count}
        className={cn(
          width === "narrow" &&
            "[&>*+*]:-ml-1 [&>.grid]:h-4 [&>.grid]:min-w-4 [&>.grid]:px-0.5 [&>.grid]:text-4xs",
        )}
      >
        {roster.slice(0, count).map(({ userId }) => (
          <Person
            key={uuidToString(userId)}
            userId={uuidToString(userId)}
            size={width === "wide" ? "xs" : "2xs"}
          />
        ))}
      </AvatarStack>
    </div>
  );
}

/**
 * A component of its own because a hook can't be called inside the `map` over a roster whose
 * length changes.
 */
function Person({ userId, size }: { userId: string | null; size: "xs" | "2xs" }) {
  const user = useRow(ulmera().stores.users, userId);
  return <UserAvatar user={user} size={size} openProfile />;
}
