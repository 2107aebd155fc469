import { Label } from "radix-ui";
import { type ComponentProps, createContext, useContext, useId } from "react";
import { cn } from "@/ui/cn";

const FieldContext = createContext<{ id: string; invalid: boolean } | null>(null);

/** What ties a control to the label, the description and the error of the field around it. */
export function useFieldProps() {
  const field = useContext(FieldContext);
  if (!field) return {};
  return {
    id: field.id,
    "aria-describedby": `${field.id}-description ${field.id}-error`,
    "aria-invalid": field.invalid || undefined,
  };
}

/** The same for what a label can't point to: groups of buttons, and sliders. */
export function useFieldGroupProps() {
  const field = useContext(FieldContext);
  if (!field) return {};
  return {
    "aria-labelledby": `${field.id}-label`,
    "aria-describedby": `${field.id}-description ${field.id}-error`,
  };
}

type FieldProps = ComponentProps<"div"> & {
  /** A line: the control beside its label. */
  orientation?: "vertical" | "horizontal";
  invalid?: boolean;
  disabled?: boolean;
};

/** One control with its label, description and error; they find each other by themselves. */
export function Field({
  orientation = "vertical",
  invalid = false,
  disabled = false,
  className,
  ...props
}: FieldProps) {
  const id = useId();
  return (
    <FieldContext value={{ id, invalid }}>
      <div
        data-slot="field"
        data-orientation={orientation}
        data-disabled={disabled || undefined}
        className={cn(
          "group/field flex w-full gap-1.5",
          orientation === "vertical" ? "flex-col" : "items-center gap-3",
          className,
        )}
        {...props}
      />
    </FieldContext>
  );
}

/**
 * The name of a field. Around a whole field it becomes a card that can be pressed anywhere and is
 * tinted while the control inside is checked.
 */
export function FieldLabel({ className, ...props }: ComponentProps<typeof Label.Root>) {
  const field = useContext(FieldContext);
  return (
    <Label.Root
      data-slot="field-label"
      id={field ? `${field.id}-label` : undefined}
      htmlFor={field?.id}
      className={cn(
        "flex w-fit select-none items-center gap-2 font-semibold text-sm",
        "group-data-disabled/field:opacity-50",
        "has-[>[data-slot=field]]:w-full has-[>[data-slot=field]]:flex-col has-[>[data-slot=field]]:rounded-xl has-[>[data-slot=field]]:p-3 has-[>[data-slot=field]]:font-normal has-[>[data-slot=field]]:inset-ring-1 has-[>[data-slot=field]]:inset-ring-border-strong",
        "has-[>[data-slot=field]]:has-data-[state=checked]:bg-primary/8 has-[>[data-slot=field]]:has-data-[state=checked]:inset-ring-primary",
        className,
      )}
      {...props}
    />
  );
}

export function FieldDescription({ className, ...props }: ComponentProps<"p">) {
  const field = useContext(FieldContext);
  return (
    <p
      id={field ? `${field.id}-description` : undefined}
      data-slot="field-description"
      className={cn("text-muted-foreground text-xs", className)}
      {...props}
    />
  );
}

type FieldErrorProps = ComponentProps<"div"> & {
  /** The complaints of a form; absent ones and repetitions are left out. */
  errors?: readonly ({ message?: string } | undefined)[];
};

/** What to do about a wrong value; nothing while all is well. */
export function FieldError({ errors = [], className, children, ...props }: FieldErrorProps) {
  const field = useContext(FieldContext);
  const messages = [...new Set(errors.flatMap((error) => error?.message || []))];
  if (!children && messages.length === 0) return null;
  return (
    <div
      id={field ? `${field.id}-error` : undefined}
      role="alert"
      data-slot="field-error"
      className={cn("text-destructive-text text-xs", className)}
      {...props}
    >
      {children ?? messages.map((message) => <p key={message}>{message}</p>)}
    </div>
  );
}
