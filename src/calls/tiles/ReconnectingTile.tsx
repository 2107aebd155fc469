/*
 * Stands in for a participant's tile when there is a user id but no media participant. It uses the
 * same ground and box as a real tile, so its size class and face scale are found in the same way.
 * The face and the name come from the user store, and the size decides how much of the text is
 * visible.
 */
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { displayNameOr } from "@/text/names";
import { Spinner } from "@/ui/controls/Spinner";
import { Avatar } from "@/ui/peer/Avatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { ModeratorMark } from "./NameMarks";
import { TileBox, TileGround } from "./TileBox";
import { tilePictures, useTileSize } from "./tile-size";

type Props = {
  userId: string;
  /** They haven't been in the room yet. */
  isNew?: boolean;
};

/** Keeps the place of somebody who fell out of the room and may come back, or is on the way there. */
export const ReconnectingTile = (props: Props) => (
  <TileGround>
    <TileBox>
      <Content {...props} />
    </TileBox>
  </TileGround>
);

/**
 * Somebody new gets a face in full strength and no status line. Somebody who fell out gets a faded
 * face, a spinner and a text, which at "xs" is left to screen readers.
 */
function Content({ userId, isNew = false }: Props) {
  const translate = useTranslate();
  // The user may not be known yet: then a question mark takes the place of the face.
  const user = useRow(ulmera().stores.users, userId);
  const size = useTileSize();
  const { avatar } = tilePictures[size];
  // Decides only whether there is a line for the name; DisplayName draws it from the user.
  const name = displayNameOr(user, "");
  return (
    <div className="grid size-full place-content-center justify-items-center px-3 text-center">
      <span className={isNew ? "grid" : "grid opacity-60"}>
        {user ? (
          <UserAvatar user={user} size={avatar} />
        ) : (
          <Avatar url={null} title="?" size={avatar} />
        )}
      </span>
      {name && size !== "xs" && (
        <span className="mt-2 flex max-w-full items-center gap-1.5 font-semibold text-(length:--name-text) [&>svg]:size-[1.1em] [&>svg]:stroke-2 [&>svg]:text-primary-text">
          <DisplayName user={user} />
          <ModeratorMark userId={userId} />
        </span>
      )}
      {!isNew && (
        <span className="mt-0.5 flex items-center gap-1.5 text-(length:--line-text) text-muted-foreground">
          <Spinner className="size-3.5" />
          <span className={size === "xs" ? "sr-only" : undefined}>
            {translate("ulmera.calls.tile.reconnecting")}
          </span>
        </span>
      )}
    </div>
  );
}
