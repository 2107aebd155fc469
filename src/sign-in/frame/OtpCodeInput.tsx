/*
 * Builds a code field on the input-otp library: one real input, with boxes drawn to show what it
 * holds. OtpCodeInput hands its value and change handler to InputOtp and draws a slot for each
 * character. A slot reads its character and caret from the library's context by its index, so it
 * belongs inside an InputOtp. A wrong code is marked on the input for assistive technology and on
 * the group, from which the slots take their colour.
 */
import { OTPInput, OTPInputContext } from "input-otp";
import { type ComponentProps, type Ref, useContext } from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";

/**
 * The caller's props come last, so a `pasteTransformer` of theirs replaces this one, which turns
 * "123-456" into "123456".
 */
export function InputOtp({ containerClassName, ...props }: ComponentProps<typeof OTPInput>) {
  return (
    <OTPInput
      data-slot="input-otp"
      containerClassName={cn("has-disabled:opacity-50", containerClassName)}
      // Codes are copied with blanks and dashes between their halves.
      pasteTransformer={(text) => text.replace(/[\s-]/g, "")}
      {...props}
    />
  );
}

export function InputOtpGroup({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="input-otp-group"
      className={cn("group/otp flex justify-center gap-1.5 sm:gap-2", className)}
      {...props}
    />
  );
}

/** One character of the code. The real field lies invisibly over all slots. */
export function InputOtpSlot({ index, className }: { index: number; className?: string }) {
  // An index beyond the slots of the field draws an empty box.
  const { char, isActive, hasFakeCaret } = useContext(OTPInputContext).slots[index] ?? {};
  return (
    <div
      data-slot="input-otp-slot"
      data-active={isActive || undefined}
      className={cn(
        "grid h-14 min-w-0 max-w-13 flex-1 place-items-center rounded-xl bg-field font-semibold text-2xl tabular-nums inset-ring-1 inset-ring-border-strong/80 transition-shadow duration-150",
        "data-active:inset-ring-focus-border data-active:shadow-[0_0_0_3px_hsl(var(--ring)/0.22)]",
        "group-data-invalid/otp:inset-ring-destructive-text group-data-invalid/otp:data-active:inset-ring-destructive-text",
        "group-data-invalid/otp:data-active:shadow-[0_0_0_3px_hsl(var(--destructive)/0.22)]",
        className,
      )}
    >
      {char}
      {hasFakeCaret && <span className="h-6 w-px animate-pulse bg-primary-text" />}
    </div>
  );
}

type Props = {
  value: string;
  onChange: (code: string) => void;
  /**
   * Limits the input and sets the number of boxes alike.
   */
  length?: number;
  isInvalid?: boolean;
  autoFocus?: boolean;
  ref?: Ref<HTMLInputElement>;
};

/** A field for a short code, with a box for each of its characters. */
export function OtpCodeInput({ length = 6, isInvalid = false, ...props }: Props) {
  const translate = useTranslate();
  // A length of 6 gives the indexes 0 to 5.
  const places = Array.from({ length }, (_, index) => index);
  return (
    <InputOtp
      {...props}
      maxLength={length}
      aria-invalid={isInvalid || undefined}
      aria-label={translate("ulmera.security.code.label")}
    >
      <InputOtpGroup data-invalid={isInvalid || undefined}>
        {places.map((index) => (
          <InputOtpSlot key={index} index={index} />
        ))}
      </InputOtpGroup>
    </InputOtp>
  );
}
