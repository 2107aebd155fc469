/*
 * Wraps `Input` and switches its `type` between password and text with local state. The caller's
 * props go to the input, and `disabled` is also handed to the button.
 */
import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { Input, type InputProps } from "./Input";
import { focusRing } from "./styles";

/** A field for a password, with a button that shows what was typed. */
export function PasswordInput({ className, ...props }: Omit<InputProps, "type">) {
  const translate = useTranslate();
  const [isShown, setShown] = useState(false);
  const Icon = isShown ? EyeOff : Eye;
  // `type` comes after the spread so that props can't override it. `pr-12` keeps the text clear of
  // the button, and `type="button"` keeps a press from submitting the form around it.
  return (
    <div data-slot="password-input" className="relative w-full">
      <Input {...props} type={isShown ? "text" : "password"} className={cn("pr-12", className)} />
      <button
        type="button"
        disabled={props.disabled}
        aria-label={translate(
          isShown ? "ulmera.common.password.hide" : "ulmera.common.password.show",
        )}
        onClick={() => setShown(!isShown)}
        className={cn(
          "-translate-y-1/2 absolute top-1/2 right-3 rounded-sm text-muted-foreground hover:text-foreground disabled:opacity-50",
          // The finger gets the whole end of the field.
          "after:-inset-x-3 after:-inset-y-3.75 after:absolute",
          focusRing,
        )}
      >
        <Icon className="size-4.5" />
      </button>
    </div>
  );
}
