import { Pause, Play } from "lucide-react";
import type { MouseEvent } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

type Props = {
  isPlaying: boolean;
  /** Says what a press does. */
  label: string;
  onClick: () => void;
  disabled?: boolean;
  /** "sm" stands in strips and rows, quieter than the one in messages. */
  size?: "sm" | "md";
  className?: string;
};

/** The round button that plays a recording, or lets it rest. */
export function PlayDisc({ isPlaying, label, onClick, size = "md", className, ...props }: Props) {
  const Icon = isPlaying ? Pause : Play;
  const press = (event: MouseEvent) => {
    event.stopPropagation();
    onClick();
  };
  return (
    <button
      type="button"
      data-slot="play-disc"
      aria-label={label}
      onClick={press}
      {...props}
      className={cn(
        "touchable relative grid shrink-0 place-items-center rounded-full transition-[background-color,scale] duration-150 active:scale-95 disabled:opacity-50",
        size === "md"
          ? "size-12 bg-primary text-primary-foreground hover:bg-primary-hover"
          : "size-9 bg-primary-soft text-primary-soft-foreground hover:brightness-108",
        focusRing,
        className,
      )}
    >
      <Icon
        aria-hidden="true"
        className={cn("size-5 fill-current stroke-1", !isPlaying && "translate-x-px")}
      />
    </button>
  );
}
