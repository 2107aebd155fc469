import type { ReactNode } from "react";
import { Slider } from "@/ui/controls/Slider";
import { SettingsPanel } from "@/widgets/settings-shell/SettingsBlock";

type Props = {
  label: string;
  /** What the low and the high end mean. */
  start: ReactNode;
  end: ReactNode;
  min: number;
  max: number;
  value: number;
  onValueChange: (value: number) => void;
  /** The user lets go. */
  onValueCommit?: (value: number) => void;
};

/**
 * A slider in steps of five percent. Widths are in px: the slider that changes the size of all text
 * must not move away under the pointer.
 */
export function SliderRow({
  label,
  start,
  end,
  value,
  onValueChange,
  onValueCommit,
  ...range
}: Props) {
  const percent = `${Math.round(value * 100)}%`;
  return (
    <SettingsPanel>
      <div className="flex h-12 items-center gap-[14px] [&>svg]:size-[20px] [&>svg]:shrink-0 [&>svg]:text-muted-foreground">
        {start}
        <Slider
          aria-label={label}
          aria-valuetext={percent}
          step={0.05}
          value={[value]}
          onValueChange={([next = value]) => onValueChange(next)}
          onValueCommit={([next = value]) => onValueCommit?.(next)}
          {...range}
        />
        {end}
        <output className="w-[52px] shrink-0 text-right font-semibold text-sm tabular-nums">
          {percent}
        </output>
      </div>
    </SettingsPanel>
  );
}
