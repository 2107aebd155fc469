/*
 * Shows a list of strings to choose one from and passes the choice straight to the caller, who
 * also holds the current value.
 */
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "@/ui/controls/Select";

type Props = {
  label: string;
  /**
   * Each string is key, value and visible words at once, so no two may be equal.
   */
  options: readonly string[];
  value: string;
  onChange: (value: string) => void;
};

/** The hours or the minutes of a clock time. */
export function TimeSelect({ label, options, value, onChange }: Props) {
  return (
    <Select value={value} onValueChange={onChange}>
      <SelectTrigger
        size="sm"
        aria-label={label}
        className="w-18 in-data-sheet:text-base tabular-nums"
      >
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {options.map((option) => (
          <SelectItem key={option} value={option} className="min-h-9 py-1 text-sm tabular-nums">
            {option}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
