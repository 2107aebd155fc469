import { ArrowLeft } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { closeUserPeek, type UserPeek } from "@/shell/navigation/peeks";
import { userLabel } from "@/text/names";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";

/** A person with whom there is no chat yet. */
export function PersonPeekView({ user }: UserPeek) {
  const translate = useTranslate();
  const handle = user.handle && `@${user.handle}`;
  return (
    <div className="grain flex min-w-0 flex-1 flex-col">
      <IslandHeader floating>
        <IconButton
          icon={<ArrowLeft />}
          aria-label={translate("common.actions.back")}
          onClick={closeUserPeek}
        />
        <UserAvatar user={user} size="sm" />
        <div className="min-w-0 flex-1">
          <DisplayName user={user} className="font-semibold" />
          {handle && <p className="truncate text-muted-foreground text-xs">{handle}</p>}
        </div>
      </IslandHeader>
      <div className="m-auto grid max-w-sm justify-items-center gap-1 p-6 text-center">
        <UserAvatar user={user} size="2xl" showPresence />
        <h2 className="mt-3 font-bold font-title text-xl">{userLabel(user)}</h2>
        <p className="text-muted-foreground">{handle}</p>
        <p className="mt-2 text-balance">{user.bio}</p>
      </div>
    </div>
  );
}
