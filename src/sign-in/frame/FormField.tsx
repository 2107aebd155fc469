import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { Field, FieldError } from "@/ui/controls/Field";
import { Input, type InputProps } from "@/ui/controls/Input";
import { PasswordInput } from "@/ui/controls/PasswordInput";

type Props = Omit<InputProps, "size"> & {
  /** Names the field too. */
  placeholder: string;
  /** A complaint of the form; its message is the key of a text. */
  error?: { message?: string };
};

/** A field of the sign-in screens with its complaint. */
export function FormField({ error, type, ...props }: Props) {
  const translate = useTranslate();
  const shared = { ...props, "aria-label": props.placeholder };
  return (
    <Field invalid={error !== undefined}>
      {type === "password" ? (
        <PasswordInput {...shared} size="lg" />
      ) : (
        <Input {...shared} type={type} size="lg" />
      )}
      <FieldError>{error?.message && translate(error.message as TextKey)}</FieldError>
    </Field>
  );
}
