import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { MouseEvent } from "react";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { userLabel } from "@/text/names";
import { listDotState, presenceDotState } from "@/text/presence";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { Avatar, type AvatarProps } from "./Avatar";
import { avatarSizes } from "./avatar-sizes";
import { peerColorVar } from "./colours";
import { useMediaUrl, usePeerWorld } from "./peer-world";

export type UserAvatarProps = Omit<AvatarProps, "url" | "title"> & {
  user: User | null | undefined;
  /** Instead of the user's own name. */
  title?: string;
  /** Instead of the user's own picture. */
  fileId?: string | null;
  /** "inList": away and busy show while offline too. */
  showPresence?: boolean | "inList";
  /** Makes it a button that opens the person's profile card. */
  openProfile?: boolean;
};

/** The picture of a person. */
export function UserAvatar({
  user,
  title = userLabel(user),
  fileId,
  showPresence = false,
  openProfile = false,
  size = "md",
  ...props
}: UserAvatarProps) {
  const userId = uuidToString(user?.id);
  const url = useMediaUrl(fileId ?? uuidToString(user?.avatarFileId), { bucket: "avatar" });
  const world = usePeerWorld();
  const picture = (
    <>
      <Avatar url={url} title={title} size={size} fallbackColor={peerColorVar(userId)} {...props} />
      {showPresence && user && (
        <PresenceDot
          user={user}
          stateOf={showPresence === "inList" ? listDotState : presenceDotState}
          className={avatarSizes[size].dot}
        />
      )}
    </>
  );
  if (!openProfile || !userId) {
    return (
      <span data-slot="user-avatar" className="relative inline-flex shrink-0">
        {picture}
      </span>
    );
  }
  const open = (event: MouseEvent) => {
    event.stopPropagation();
    world.openProfile(userId);
  };
  return (
    <button
      type="button"
      data-slot="user-avatar"
      aria-label={title}
      onClick={open}
      className={cn("relative inline-flex shrink-0 rounded-full", focusRing)}
    >
      {picture}
    </button>
  );
}

const dotColours = { online: "bg-online", away: "bg-away", busy: "bg-busy" };

type PresenceDotProps = { user: User; stateOf: typeof presenceDotState; className: string };

/** Whether the person is there. */
function PresenceDot({ user, stateOf, className }: PresenceDotProps) {
  const world = usePeerWorld();
  const userId = uuidToString(user.id);
  const presence = useRow(world.presence, userId);
  // Nobody tells the user that they are there themselves.
  const state = stateOf(userId === world.selfId ? { isOnline: true } : presence, user);
  if (!state) return null;
  return (
    <span
      data-slot="presence-dot"
      data-state={state}
      className={cn(
        // The middle of the dot lies on the edge of the circle.
        "absolute right-[calc(14.6%-var(--dot)/2)] bottom-[calc(14.6%-var(--dot)/2)] size-(--dot) rounded-full shadow-[0_0_0_2px_var(--on)]",
        dotColours[state],
        className,
      )}
    />
  );
}
