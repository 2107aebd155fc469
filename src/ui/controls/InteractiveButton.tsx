import { motion } from "motion/react";
import type { ComponentProps } from "react";
import { cn } from "@/ui/cn";
import { focusRing } from "./styles";

/** The handlers that the animation library gives another meaning. */
type MotionHandlers = "onDrag" | "onDragStart" | "onDragEnd" | "onAnimationStart";

export type ButtonEffect = "scale" | "rotate" | "none";

export type InteractiveButtonProps = Omit<ComponentProps<"button">, MotionHandlers> & {
  effect?: ButtonEffect;
  /** How far the pointer makes it grow. */
  scaleAmount?: number;
  /** Degrees that the pointer turns it. */
  rotateAmount?: number;
};

const spring = { type: "spring", stiffness: 400, damping: 40 } as const;

/** A button that answers the pointer with a small movement. */
export function InteractiveButton({
  effect = "scale",
  scaleAmount = 1.05,
  rotateAmount = 5,
  className,
  ...props
}: InteractiveButtonProps) {
  const shared = {
    type: "button" as const,
    "data-slot": "interactive-button",
    ...props,
    className: cn(focusRing, "disabled:pointer-events-none disabled:opacity-50", className),
  };
  if (effect === "none") return <button {...shared} />;
  const [hover, tap] =
    effect === "scale"
      ? [{ scale: scaleAmount }, { scale: 0.95 }]
      : [{ rotate: rotateAmount }, { rotate: -rotateAmount / 2 }];
  return <motion.button {...shared} whileHover={hover} whileTap={tap} transition={spring} />;
}
