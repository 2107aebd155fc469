/*
 * Draws the middle of a tile that has no picture. While a sound effect plays, its emoji and name
 * take the place of the person, and the two fade into each other. Otherwise Person puts together a
 * face, a name with its marks, the game, the roles and the program whose sound is sent. The tile's
 * size, read through useTileSize, decides how large the face is and whether the lines with name,
 * game and roles appear at all.
 */
import { AudioLines, MicOff } from "lucide-react";
import { AnimatePresence, motion } from "motion/react";
import type { CSSProperties, ReactNode } from "react";
import { roleColor } from "@/derived/chats/roles";
import { useTranslate } from "@/i18n/i18n";
import type { MediaParticipant } from "@/media/media-room";
import { useAttribute, useIsMuted, useTrack } from "@/media/use-media-room";
import type { SoundEffect } from "@/schema/call-media";
import { CallAttribute } from "@/schema/call-media";
import { uuidToString } from "@/schema/ids";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES } from "@/ui/controls/size-scale";
import { shownLate } from "@/ui/controls/styles";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { Avatar } from "@/ui/peer/Avatar";
import { peerColorVar } from "@/ui/peer/colours";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { GameLine } from "./GameLine";
import { NameMarks } from "./NameMarks";
import { tilePictures, useTileSize } from "./tile-size";
import { usePerson, useRoles } from "./use-person";
import { useSoundEffect } from "./use-sound-effect";

/**
 * With a panel, the block ends higher up, so that the face is centred in the space that is left.
 */
type Props = { participant: MediaParticipant; hasPanel: boolean };

/** Stands for somebody whose camera is off: who they are, or the sound that they play. */
export function AvatarBlock({ participant, hasPanel }: Props) {
  // An effect takes precedence over the person for as long as the hook returns one.
  const effect = useSoundEffect(participant);
  return (
    <div
      className={cn(
        "absolute inset-x-3 inset-y-0 grid content-center place-items-center",
        hasPanel && "bottom-28",
      )}
    >
      <AnimatePresence initial={false}>
        {effect ? (
          <Part key="effect">
            <PlayingEffect effect={effect} />
          </Part>
        ) : (
          <Part key="person">
            <Person participant={participant} />
          </Part>
        )}
      </AnimatePresence>
    </div>
  );
}

/**
 * Both parts lie in the same grid cell, so during the 0.2 s of change the old one grows and fades
 * over the new one instead of pushing it aside. AnimatePresence tells them apart by the key that
 * AvatarBlock gives them.
 */
const Part = ({ children }: { children: ReactNode }) => (
  <motion.div
    initial={{ opacity: 0, scale: 0.8 }}
    animate={{ opacity: 1, scale: 1 }}
    exit={{ opacity: 0, scale: 1.2 }}
    transition={{ duration: 0.2 }}
    className="col-start-1 row-start-1 flex min-w-0 max-w-full flex-col items-center text-center"
  >
    {children}
  </motion.div>
);

function PlayingEffect({ effect: { emoji, name } }: { effect: SoundEffect }) {
  // The circle takes its size from the same table as the avatar, but under an entry of its own.
  const { sound } = tilePictures[useTileSize()];
  return (
    <>
      <span
        className={cn(
          "relative grid place-items-center rounded-full bg-tint-hover text-(length:--effect-emoji) leading-none",
          "shadow-[0_0_0_3px_hsl(var(--tile)),0_0_0_5px_hsl(var(--tile-sound))]",
          "before:absolute before:-inset-2.75 before:animate-pulse before:rounded-full before:border-6 before:border-[hsl(var(--tile-sound)/0.2)]",
          AVATAR_SIZE_CLASSES[sound].box,
          emojiFont,
        )}
      >
        {emoji}
      </span>
      <span className="mt-5 max-w-full truncate rounded-full bg-tint-pressed px-3 font-semibold text-(length:--effect-text) uppercase leading-6.5 tracking-wide">
        {name}
      </span>
    </>
  );
}

/**
 * The face is the first that fits: the icon of the program, if both its title and icon are there;
 * then the known user's avatar; then a plain one made from the participant's attribute and name,
 * with a colour that follows from the identity. At size "xs" the name, game and roles are left
 * out, while the program's title stays.
 */
function Person({ participant }: { participant: MediaParticipant }) {
  const { user, name } = usePerson(participant);
  const size = useTileSize();
  const { avatar } = tilePictures[size];
  // Empty while a screen is shared, which takes away the program's icon as well as its line.
  const appTitle = useAppTitle(participant);
  const appIcon = useAttribute(participant, CallAttribute.appIcon);
  const avatarUrl = useAttribute(participant, CallAttribute.avatarUrl);
  const isMuted = useIsMuted(participant);
  return (
    <>
      <span className="relative grid scale-(--face-scale)">
        {appTitle && appIcon ? (
          <img
            src={`data:image/png;base64,${appIcon}`}
            alt=""
            draggable={false}
            className={cn("rounded-2xl object-cover", AVATAR_SIZE_CLASSES[avatar].box)}
          />
        ) : user ? (
          <UserAvatar user={user} size={avatar} />
        ) : (
          <Avatar
            url={avatarUrl || null}
            title={name}
            size={avatar}
            fallbackColor={peerColorVar(participant.identity)}
          />
        )}
        {isMuted && <MutedMark participant={participant} />}
      </span>
      {size !== "xs" && (
        <>
          <span className="mt-2 flex max-w-full items-center gap-1.5 font-semibold text-(length:--name-text) [&>svg]:size-[1.1em] [&>svg]:stroke-2 [&>svg]:text-primary-text">
            {user ? <DisplayName user={user} /> : <span className="truncate">{name}</span>}
            <NameMarks participant={participant} />
          </span>
          <GameLine userId={participant.identity} className="mt-0.5 text-muted-foreground" />
          <RolesOrGuest participant={participant} />
        </>
      )}
      {appTitle && (
        <span className="mt-0.5 flex max-w-full items-center gap-1.5 text-(length:--line-text)">
          <AudioLines
            aria-hidden="true"
            className="size-3.5 shrink-0 stroke-2 text-[hsl(var(--tile-stream))]"
          />
          <span className="truncate">{appTitle}</span>
        </span>
      )}
    </>
  );
}

/** The program whose sound somebody sends. Who shares a screen sends that one's. */
function useAppTitle(participant: MediaParticipant): string {
  // Both hooks run at each render, and only the result is chosen afterwards: React needs the same
  // hooks in the same order, so the track must not be asked for only when there is a title.
  const title = useAttribute(participant, CallAttribute.appTitle);
  return useTrack(participant, "screen_share") ? "" : title;
}

/**
 * Person renders it only for somebody who is muted. With no microphone track at all it also takes
 * the shownLate style, so that somebody who has just joined isn't marked at once.
 */
function MutedMark({ participant }: { participant: MediaParticipant }) {
  const size = useTileSize();
  // Whoever has just come in sends their voice a moment later.
  const isComing = !useTrack(participant, "microphone");
  return (
    <span
      className={cn(
        "-right-1 -bottom-1 absolute grid place-items-center rounded-full bg-destructive text-destructive-foreground shadow-[0_0_0_3px_hsl(var(--tile))]",
        size === "xs" ? "size-4.5" : size === "sm" ? "size-5.5" : "size-6.5",
        isComing && shownLate,
      )}
    >
      <MicOff aria-hidden="true" className="size-3/5 stroke-2" />
    </span>
  );
}

/**
 * Roles go before the guest label, which appears only for a guest who has none. Somebody with
 * neither gets no line, so no empty gap is left under the name.
 */
function RolesOrGuest({ participant }: { participant: MediaParticipant }) {
  const translate = useTranslate();
  const { isGuest } = usePerson(participant);
  const roles = useRoles(participant.identity);
  if (roles.length === 0 && !isGuest) return null;
  return (
    <span className="mt-px flex max-w-full gap-2.5 overflow-hidden text-(length:--line-text)">
      {roles.map(({ id, name, color }) => {
        // A role without a usable colour falls back to the muted text colour.
        const colour = roleColor(color);
        return (
          <span
            key={uuidToString(id)}
            style={{ "--c": colour } as CSSProperties}
            className={cn("truncate opacity-90", colour ? "ink" : "text-muted-foreground")}
          >
            {name}
          </span>
        );
      })}
      {roles.length === 0 && (
        <span className="text-muted-foreground">{translate("ulmera.calls.tile.guest")}</span>
      )}
    </span>
  );
}
