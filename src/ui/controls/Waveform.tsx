import { useLayoutEffect, useRef } from "react";
import { useValue } from "@/lib/store/hooks";
import type { WaveformBars } from "@/text/waveform";
import { cn } from "@/ui/cn";
import { themeChoice } from "@/ui/theme/theme";
import { drawWaveformBars } from "./draw-waveform-bars";
import { seekProps } from "./seek-props";
import { focusRing } from "./styles";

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

  return (
    <div
      {...seekProps({ progress, onSeek })}
      data-slot="waveform"
      className={cn("w-fit min-w-0 rounded-sm", onSeek && "cursor-pointer", focusRing, className)}
      {...props}
    >
      {/* In a narrow place the bars move closer together. */}
      <canvas ref={canvas} className="block max-w-full" />
    </div>
  );
}
