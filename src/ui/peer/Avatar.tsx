import type { CSSProperties, ReactNode } from "react";
import { initials } from "@/text/names";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES, type Size } from "@/ui/controls/size-scale";
import { usePicture } from "@/ui/use-picture";
import { avatarSizes } from "./avatar-sizes";

export type AvatarProps = {
  /** Null: there is no picture. Undefined: not known yet. */
  url: string | null | undefined;
  /** The name: gives the initials. */
  title: string;
  size?: Size;
  shape?: "circle" | "rounded";
  isActive?: boolean;
  showSkeleton?: boolean;
  /** Stands in the place of the initials. */
  children?: ReactNode;
  className?: string;
  fallbackClassName?: string;
  /** The colour of the initials, as `peerColorVar` gives it. */
  fallbackColor?: string;
};

/** A picture, and until there is one the initials. */
export function Avatar({
  url,
  title,
  size = "sm",
  shape = "circle",
  isActive = false,
  showSkeleton = true,
  children,
  className,
  fallbackClassName,
  fallbackColor,
}: AvatarProps) {
  const { state, image } = usePicture(url);
  /** What stood in its place stays below a picture until all of it is there. */
  const isCovered = Boolean(url) && state === "there";
  const isWaiting = showSkeleton && url !== null && state !== "broken";
  const isColoured = fallbackColor !== undefined && children === undefined;

  return (
    <span
      data-slot="avatar"
      className={cn(
        "relative inline-block shrink-0 select-none overflow-hidden transition-[border-radius] duration-150",
        AVATAR_SIZE_CLASSES[size].box,
        shape === "rounded" ? "rounded-xl" : "rounded-[50%]",
        isActive && "rounded-[28%]",
        !isCovered && "bg-tint-hover",
        className,
      )}
    >
      {!isCovered && !isWaiting && (
        <span
          aria-hidden="true"
          style={{ "--colour": fallbackColor } as CSSProperties}
          className={cn(
            "absolute inset-0 grid place-items-center font-bold text-muted-foreground leading-none",
            avatarSizes[size].text,
            isColoured &&
              "bg-[linear-gradient(hsl(var(--colour)/var(--peer-tint))_0_0)] bg-island text-[hsl(var(--colour))]",
            fallbackClassName,
          )}
        >
          {children ?? initials(title)}
        </span>
      )}
      {!isCovered && isWaiting && (
        <span data-slot="skeleton" className="absolute inset-0 animate-pulse bg-tint-pressed" />
      )}
      {url && (
        // The name stands beside it, or on the button around it.
        <img src={url} alt="" draggable={false} {...image} />
      )}
    </span>
  );
}
