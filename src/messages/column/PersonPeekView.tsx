/*
 * Shows the profile of a person in the main column, with a floating header above a scrolling hero,
 * the bio if there is one, and a button to write to them. What it shows comes from the `UserPeek`
 * it is given, and it keeps no state of its own. The back button and the escape handler both end
 * in `closeUserPeek`.
 */
import { ArrowLeft } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { closeUserPeek, type UserPeek } from "@/shell/navigation/peeks";
import { userLabel } from "@/text/names";
import { IconButton } from "@/ui/controls/IconButton";
import { IslandHeader } from "@/ui/controls/IslandHeader";
import { useEscape } from "@/ui/history/escape";
import { useWindowSizeClass } from "@/ui/overlays/window-size-class";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { ProfileBioSection } from "@/widgets/profile/ProfileBioSection";
import { ProfileHero } from "@/widgets/profile/ProfileHero";
import { WriteToPersonButton } from "@/widgets/profile/WriteToPersonButton";

/** A person with whom there is no chat yet. */
export function PersonPeekView({ user, relation }: UserPeek) {
  const translate = useTranslate();
  // Decides both the dense form of the hero and its avatar size: "xl" when compact, "2xl"
  // otherwise.
  const isCompact = useWindowSizeClass() === "compact";
  // Serves as the key of the hero as well. React takes undefined as no key, while null would turn
  // into the key "null".
  const userId = uuidToString(user.id) ?? undefined;
  // One label for the hero and the write button, so both name the person alike.
  const title = userLabel(user);
  useEscape("chat", true, closeUserPeek);
  return (
    <div className="grain flex min-h-0 min-w-0 flex-1 flex-col">
      <IslandHeader floating>
        <IconButton
          icon={<ArrowLeft />}
          aria-label={translate("common.actions.back")}
          onClick={closeUserPeek}
        />
        <UserAvatar user={user} size="sm" />
        <div className="min-w-0 flex-1">
          <DisplayName user={user} className="font-bold font-title text-base" />
          {user.handle && (
            <p className="truncate text-muted-foreground text-xs">{`@${user.handle}`}</p>
          )}
        </div>
      </IslandHeader>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
        <div className="m-auto flex w-full max-w-112 flex-col gap-3 p-4">
          <ProfileHero
            // Another person comes in anew.
            key={userId}
            user={user}
            title={title}
            handle={user.handle}
            dense={isCompact}
            isGlowSoft
            avatar={<UserAvatar user={user} size={isCompact ? "xl" : "2xl"} showPresence />}
          />
          {user.bio && <ProfileBioSection bio={user.bio} />}
          <div className="flex justify-center">
            <WriteToPersonButton {...{ userId, title, relation }} disabled={user.deleted} />
          </div>
        </div>
      </div>
    </div>
  );
}
