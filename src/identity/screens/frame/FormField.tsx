import type { ComponentProps } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { cn } from "@/ui/cn";
import { Field, FieldError } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { PasswordInput } from "@/ui/controls/PasswordInput";

type Props = ComponentProps<"input"> & {
  /** Names the field too. */
  placeholder: string;
  /** A complaint of the form; its message is the key of a text. */
  error?: { message?: string };
};

/** A tall field of the sign-in screens with its complaint. */
export function FormField({ error, type, className, ...props }: Props) {
  const translate = useTranslate();
  const shared = { ...props, "aria-label": props.placeholder };
  return (
    <Field invalid={error !== undefined}>
      {type === "password" ? (
        <PasswordInput {...shared} className={className} />
      ) : (
        <Input
          {...shared}
          type={type}
          className={cn("h-12 rounded-xl px-3.5 text-base md:text-base", className)}
        />
      )}
      <FieldError>{error?.message && translate(error.message as TextKey)}</FieldError>
    </Field>
  );
}
