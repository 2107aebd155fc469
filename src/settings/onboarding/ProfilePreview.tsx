/*
 * Draws a card with the user's picture, name and handle over a large brand mark. Name and handle
 * come from the unsaved values of the form and follow the typing, while the picture is saved to
 * the profile as soon as it is picked, without waiting for the form.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { UlmeraClient } from "@/client/current-client";
import { normalizeHandle } from "@/derived/handles/handle-rules";
import { useTranslate } from "@/i18n/i18n";
import { trackAnalytics } from "@/identity/analytics";
import { BrandMark } from "@/ui/BrandMark";
import { cn } from "@/ui/cn";
import { AvatarPicker } from "@/ui/peer/AvatarPicker";

type Props = { client: UlmeraClient; me: User; displayName: string; handle: string };

/** How others will see the user, with what they have typed so far; here they pick their picture. */
export function ProfilePreview({ client, me, displayName, handle }: Props) {
  const translate = useTranslate();
  // A name of nothing but spaces counts as empty: the card shows the placeholder, and the
  // picture's title falls back to the handle and then to "?".
  const name = displayName.trim();
  const address = normalizeHandle(handle);
  // The upload is counted only after the update has gone through; a failure skips the count and is
  // passed on to AvatarPicker.
  const savePicture = async (avatarFileId: string) => {
    await client.users.updateProfile({ avatarFileId });
    trackAnalytics("avatar_upload");
  };
  // As a size container the box can't take its height from its content, so the aspect ratio and
  // the 35vh limit set it. In a window 500 px high it gets at most 175 px, less than 11.5rem (184
  // px at a 16 px root), and the card turns into a row.
  return (
    <div className="relative grid aspect-[500/274] max-h-[35vh] w-full shrink-0 place-items-center overflow-hidden bg-background/55 pt-(--safe-top) [container-type:size]">
      <BrandMark
        isBeam
        className="absolute top-1/2 left-1/2 size-[120%] -translate-1/2 opacity-40"
      />
      <div
        className={cn(
          "relative flex w-60 max-w-[90%] flex-col items-center gap-3 rounded-2xl bg-island/86 px-5 py-4 text-center shadow-island inset-ring-1 inset-ring-island-edge/70",
          // In a low window the texts stand beside the picture.
          "[@container(height<11.5rem)]:w-80 [@container(height<11.5rem)]:flex-row [@container(height<11.5rem)]:py-3 [@container(height<11.5rem)]:text-left",
        )}
      >
        <AvatarPicker
          client={client}
          user={me}
          title={name || address || "?"}
          size="xl"
          onFile={savePicture}
        />
        <div className="w-full min-w-0">
          <p className="truncate font-bold font-title text-base">
            {name || translate("ulmera.app.onboarding.preview.namePlaceholder")}
          </p>
          <p className="truncate text-muted-foreground text-sm">
            {address
              ? `@${address}`
              : translate("ulmera.app.onboarding.preview.usernamePlaceholder")}
          </p>
        </div>
      </div>
    </div>
  );
}
