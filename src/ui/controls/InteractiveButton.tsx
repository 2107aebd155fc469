import type { ComponentProps, CSSProperties } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "./styles";

export type ButtonEffect = "scale" | "rotate" | "none";

export type InteractiveButtonProps = ComponentProps<"button"> & {
  effect?: ButtonEffect;
  /** How far the pointer makes it grow. */
  scaleAmount?: number;
  /** Degrees that the pointer turns it. */
  rotateAmount?: number;
};

const effects: Record<ButtonEffect, string> = {
  scale: "hover:scale-(--grown) active:scale-95",
  rotate: "hover:rotate-(--turned) active:rotate-(--turned-back)",
  none: "",
};

/** A button that answers the pointer with a small movement. */
export function InteractiveButton({
  effect = "scale",
  scaleAmount = 1.05,
  rotateAmount = 5,
  className,
  style,
  ...props
}: InteractiveButtonProps) {
  const amounts = {
    "--grown": scaleAmount,
    "--turned": `${rotateAmount}deg`,
    "--turned-back": `${-rotateAmount / 2}deg`,
  } as CSSProperties;
  return (
    <button
      type="button"
      data-slot="interactive-button"
      {...props}
      style={effect === "none" ? style : { ...amounts, ...style }}
      className={cn(
        focusRing,
        "disabled:pointer-events-none disabled:opacity-50",
        className,
        effect !== "none" && [
          effects[effect],
          // It settles like a spring, while its colours change as everywhere.
          "transition-[background-color,color,scale,rotate] duration-[150ms,150ms,500ms,500ms] ease-settle motion-reduce:transition-colors",
        ],
      )}
    />
  );
}
