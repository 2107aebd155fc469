import type { KeyboardEvent, MouseEvent } from "react";
import { clamp } from "@/lib/clamp";

const keyStep = 0.05;

type Options = {
  /** The part of a recording that was played, from 0 to 1. */
  progress: number;
  /** Gets the part that the user chose; without it nothing can be chosen. */
  onSeek?: (part: number) => void;
  /** Pixels at each side that belong to what is pressed but not to the recording. */
  inset?: number;
};

/** Makes an element the picture of a recording: a press, or an arrow key, plays from there. */
export function seekProps({ progress, onSeek, inset = 0 }: Options) {
  const choose = (part: number) => onSeek?.(clamp(part, 0, 1));
  return {
    role: "slider",
    tabIndex: onSeek ? 0 : -1,
    "aria-disabled": !onSeek,
    "aria-valuemin": 0,
    "aria-valuemax": 100,
    "aria-valuenow": Math.round(progress * 100),
    "aria-valuetext": `${Math.round(progress * 100)} %`,
    onClick(event: MouseEvent<HTMLElement>) {
      const { left, width } = event.currentTarget.getBoundingClientRect();
      choose((event.clientX - left - inset) / Math.max(1, width - 2 * inset));
    },
    onKeyDown(event: KeyboardEvent) {
      const steps: Record<string, number> = { ArrowLeft: -keyStep, ArrowRight: keyStep };
      const step = steps[event.key];
      if (step === undefined) return;
      event.preventDefault();
      choose(progress + step);
    },
  } as const;
}
