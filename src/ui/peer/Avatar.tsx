import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { initials } from "@/text/names";
import { cn } from "@/ui/cn";
import { AVATAR_SIZE_CLASSES, type Size } from "@/ui/controls/size-scale";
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
  const image = useRef<HTMLImageElement>(null);
  /** How loading ended, and of which picture. */
  const [end, setEnd] = useState<{ url: string; isLoaded: boolean } | null>(null);
  const hasEnded = end !== null && end.url === url;
  const isLoaded = hasEnded && end.isLoaded;
  const isWaiting = showSkeleton && url !== null && !hasEnded;
  const isColoured = fallbackColor !== undefined && children === undefined;

  // A picture that the browser still has is shown at once; its load event may be over already.
  useLayoutEffect(() => {
    if (url && image.current?.complete && image.current.naturalWidth > 0) {
      setEnd({ url, isLoaded: true });
    }
  }, [url]);

  return (
    <span
      data-slot="avatar"
      className={cn(
        "relative inline-block shrink-0 select-none overflow-hidden transition-[border-radius] duration-150",
        AVATAR_SIZE_CLASSES[size].box,
        shape === "rounded" ? "rounded-xl" : "rounded-[50%]",
        isActive && "rounded-[28%]",
        !isLoaded && "bg-tint-hover",
        className,
      )}
    >
      {!isLoaded && !isWaiting && (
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
      {isWaiting && (
        <span data-slot="skeleton" className="absolute inset-0 animate-pulse bg-tint-pressed" />
      )}
      {url && (
        <img
          ref={image}
          src={url}
          // The name stands beside it, or on the button around it.
          alt=""
          decoding="async"
          draggable={false}
          onLoad={() => setEnd({ url, isLoaded: true })}
          onError={() => setEnd({ url, isLoaded: false })}
          className={cn(
            "absolute inset-0 size-full object-cover transition-opacity duration-200",
            !isLoaded && "opacity-0",
          )}
        />
      )}
    </span>
  );
}
