/*
 * Draws a topic as its picture or as a letter tile. TopicIcon decides by the topic's file id and
 * hands the colour and one letter to TopicTile, which needs no topic and can be used by itself.
 * Both take their corners from the same size table, so the two forms match.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { uuidToString } from "@/schema/ids";
import { firstCharacter } from "@/text/characters";
import { initials } from "@/text/names";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES, type Size } from "@/ui/controls/size-scale";
import { Avatar } from "./Avatar";
import { avatarSizes } from "./avatar-sizes";
import { isLightColour, rgbFromInt } from "./colours";
import { useMediaUrl } from "./peer-world";

type Props = { topic: Chat; size?: Size; className?: string };

/** A forum topic: its picture, else its first letter on the colour it was given. */
export function TopicIcon({ topic, size = "sm", className }: Props) {
  const fileId = uuidToString(topic.avatarFileId);
  // Called even without a file, since a hook may not depend on the branch below.
  const url = useMediaUrl(fileId);
  // Tests the id and not the address: while the address loads, Avatar already holds the place and
  // the letter tile doesn't flash up.
  if (fileId) {
    return (
      <Avatar
        url={url}
        title={topic.title}
        size={size}
        shape="rounded"
        className={cn(avatarSizes[size].topicCorner, className)}
      />
    );
  }
  return (
    <TopicTile
      colour={topic.iconColor}
      letter={firstCharacter(initials(topic.title))}
      size={size}
      className={className}
    />
  );
}

/**
 * A colour of 0 counts like undefined: the tile then takes the muted tint. Otherwise brightness
 * picks the letter's class: 0x8eee98 comes to about 199, above the limit of 140, and gets
 * "text-overlay".
 */
type TileProps = { colour: number | undefined; letter: string; size?: Size; className?: string };

/** A letter on the colour of a topic, as long as it has no picture. */
export function TopicTile({ colour, letter, size = "sm", className }: TileProps) {
  const { text, topicCorner } = avatarSizes[size];
  return (
    <span
      data-slot="topic-icon"
      aria-hidden="true"
      style={colour ? { backgroundColor: rgbFromInt(colour) } : undefined}
      className={cn(
        "inline-grid shrink-0 select-none place-items-center font-bold leading-none",
        colour
          ? isLightColour(colour)
            ? "text-overlay"
            : "text-overlay-foreground"
          : "bg-tint-hover text-muted-foreground",
        AVATAR_SIZE_CLASSES[size].box,
        text,
        topicCorner,
        className,
      )}
    >
      {letter}
    </span>
  );
}
