/*
 * Draws the input for a handle and turns its state into one line of text with a tone. verdictLine
 * picks that line from the error, the frozen flag, the check and the hint, in that order. The tone
 * then steers the rest: "bad" marks the field invalid, "good" shows the tick, and both colour the
 * line. The component keeps no state and runs no check of its own; the caller hands in the
 * verdict.
 */
import { Check } from "lucide-react";
import { type HandleCheck, handleStatusKey } from "@/derived/handles/handle-verdicts";
import { translate, useTranslate } from "@/i18n/i18n";
import { formatDateTime } from "@/text/dates";
import { cn } from "@/ui/cn";
import { Field, FieldDescription, FieldLabel } from "@/ui/controls/Field";
import { Input, type InputProps } from "@/ui/controls/Input";
import { Spinner } from "@/ui/controls/Spinner";
import { fieldText } from "@/ui/controls/styles";

type Verdict = {
  /** What is wrong with the text, or why it couldn't be saved. */
  error?: string;
  check: HandleCheck;
  /** A verified account keeps its handle. */
  isFrozen: boolean;
  /** Said while there is nothing else to say. */
  hint?: string;
};

type Props = InputProps & Verdict & { label: string };

const texts = "ulmera.app.onboarding.username";

/** The line below the field. */
function verdictLine({ error, check, isFrozen, hint }: Verdict): {
  text?: string;
  tone?: "good" | "bad";
} {
  const { status, untilMs } = check;
  // The first case that fits wins, so an error hides whatever the check says, and a frozen handle
  // is never shown as refused or available.
  if (error) return { text: error, tone: "bad" };
  if (isFrozen) return { text: translate(`${texts}.frozen`) };
  const refusal = handleStatusKey(status);
  if (refusal) return { text: translate(refusal, { date: formatDateTime(untilMs) }), tone: "bad" };
  if (status === "available") return { text: translate(`${texts}.available`), tone: "good" };
  if (status === "checking") return { text: translate(`${texts}.checking`) };
  if (status === "unknown") return { text: translate(`${texts}.checkFailed`) };
  // The hint may be missing too; the line below the field then stays empty but keeps its minimum
  // height.
  return { text: hint };
}

/** Takes a handle and says below whether it can be had. */
export function HandleField({ label, error, check, isFrozen, hint, className, ...props }: Props) {
  useTranslate();
  const { text, tone } = verdictLine({ error, check, isFrozen, hint });
  // Shared by the @ and the mark on the right, which lie over the input: presses go through them
  // to it.
  const edge = "pointer-events-none absolute inset-y-0 grid place-items-center";
  // Read from props and not taken out of them, so that the input still gets its size with the
  // rest. Those props are spread last and win over the defaults set before them, such as maxLength
  // and disabled.
  const isTall = props.size === "lg";
  return (
    <Field invalid={tone === "bad"}>
      <FieldLabel>{label}</FieldLabel>
      <div className="relative">
        <span
          aria-hidden="true"
          className={cn(
            edge,
            "text-muted-foreground",
            isTall ? "left-3.5" : cn("left-2.5", fieldText),
          )}
        >
          @
        </span>
        <Input
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          maxLength={32}
          disabled={isFrozen}
          className={cn("pr-10", isTall ? "pl-8" : "pl-6.5", className)}
          {...props}
        />
        <span className={cn(edge, "right-3.5")}>
          {check.status === "checking" && <Spinner className="text-muted-foreground" />}
          {tone === "good" && <Check className="size-4 text-success-text" />}
        </span>
      </div>
      <FieldDescription
        aria-live="polite"
        className={cn(
          "min-h-4",
          tone === "good" && "text-success-text",
          tone === "bad" && "text-destructive-text",
        )}
      >
        {text}
      </FieldDescription>
    </Field>
  );
}
