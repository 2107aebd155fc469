import { type ReactNode, useId } from "react";
import { cn } from "@/ui/cn";
import { Switch } from "./Switch";

type SettingRowProps = {
  label: ReactNode;
  /** A quiet line under the label. */
  hint?: ReactNode;
  control: ReactNode;
  className?: string;
};

const rowStyles = "flex min-h-11 items-center justify-between gap-4 py-1.5 text-sm";

function RowText({ label, hint }: Pick<SettingRowProps, "label" | "hint">) {
  return (
    <span className="min-w-0 flex-1 basis-32">
      {label}
      {hint && <span className="block text-muted-foreground text-xs">{hint}</span>}
    </span>
  );
}

/** One setting: what it is on the left, how it is changed on the right. */
export function SettingRow({ label, hint, control, className }: SettingRowProps) {
  return (
    // The label wraps first; on a phone a wide control takes a line of its own.
    <div data-slot="setting-row" className={cn(rowStyles, "gap-y-1 max-sm:flex-wrap", className)}>
      <RowText label={label} hint={hint} />
      <span className="ml-auto max-w-full shrink-0">{control}</span>
    </div>
  );
}

type SwitchRowProps = Omit<SettingRowProps, "control"> & {
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  disabled?: boolean;
};

/** A setting that is on or off; the whole row switches it. */
export function SwitchRow({ label, hint, className, ...props }: SwitchRowProps) {
  const id = useId();
  return (
    <label
      htmlFor={id}
      data-slot="setting-row"
      className={cn(
        rowStyles,
        // The delay: a switch that is only disabled while it is saved doesn't make its row flicker.
        "cursor-pointer transition-opacity duration-150 has-disabled:cursor-default has-disabled:opacity-50 has-disabled:delay-200",
        className,
      )}
    >
      <RowText label={label} hint={hint} />
      <Switch id={id} {...props} className="disabled:opacity-100" />
    </label>
  );
}
