import type { ReactNode } from "react";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";

type Props = {
  label: string;
  /** How much of the room is taken. */
  counter?: string;
  error?: string | false;
  children: ReactNode;
};

/** A part of a form under a quiet heading. */
export function CountedField({ label, counter, error, children }: Props) {
  return (
    <Field invalid={Boolean(error)}>
      <div className="flex items-baseline justify-between text-muted-foreground text-xs">
        <FieldLabel className="font-bold text-xs uppercase tracking-wider">{label}</FieldLabel>
        {counter && <span className="tabular-nums">{counter}</span>}
      </div>
      {children}
      {error && <FieldError>{error}</FieldError>}
    </Field>
  );
}
