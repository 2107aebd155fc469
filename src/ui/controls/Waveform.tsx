import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import type { WaveformBars } from "@/text/waveform";
import { cn } from "@/ui/cn";
import { themeChoice } from "@/ui/theme/theme";
import { drawWaveformBars } from "./draw-waveform-bars";
import { focusRing } from "./styles";

const keyStep = 0.05;

type Props = {
  bars: WaveformBars;
  /** The part that was played, from 0 to 1. */
  progress: number;
  /** Gets the part that the user chose; without it nothing can be chosen. */
  onSeek?: (part: number) => void;
  "aria-label": string;
  className?: string;
};

/** How loud a recording is, in the colour of the text around it. Pressing it plays from there. */
export function Waveform({ bars, progress, onSeek, className, ...props }: Props) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const theme = useValue(themeChoice);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another theme has other colours
  useLayoutEffect(() => {
    if (!canvas.current) return;
    const { color } = getComputedStyle(canvas.current);
    const look = { peak: bars.peak, fillStyle: color, progressFillStyle: color };
    drawWaveformBars(canvas.current, bars.data, progress, look);
  }, [bars, progress, theme]);

  const choose = (part: number) => onSeek?.(Math.min(1, Math.max(0, part)));
  const press = (event: MouseEvent<HTMLElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    choose((event.clientX - box.left) / box.width);
  };
  const pressKey = (event: KeyboardEvent) => {
    const steps: Record<string, number> = { ArrowLeft: -keyStep, ArrowRight: keyStep };
    const step = steps[event.key];
    if (step === undefined) return;
    event.preventDefault();
    choose(progress + step);
  };

  return (
    <div
      role="slider"
      tabIndex={onSeek ? 0 : -1}
      aria-disabled={!onSeek}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(progress * 100)}
      aria-valuetext={`${Math.round(progress * 100)} %`}
      data-slot="waveform"
      className={cn("w-fit min-w-0 rounded-sm", onSeek && "cursor-pointer", focusRing, className)}
      onClick={press}
      onKeyDown={pressKey}
      {...props}
    >
      {/* In a narrow place the bars move closer together. */}
      <canvas ref={canvas} className="block max-w-full" />
    </div>
  );
}
