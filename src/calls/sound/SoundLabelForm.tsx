/*
 * Collects an emoji and a name for a sound, checks them together as one label and passes them to
 * the caller. The form library holds both values; the name is a registered input, while the emoji
 * is set by hand from the picker. Watching the values lets a sample tile follow each change.
 * Errors are held back until the name field was left or the form was submitted, and from then on
 * each change is checked.
 */
import { FileMusic, X } from "lucide-react";
import { useState } from "react";
import { useForm, useWatch } from "react-hook-form";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { Field, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { focusRing } from "@/ui/controls/styles";
import { EmojiPicker } from "@/ui/emoji/EmojiPicker";
import {
  ResponsivePopover,
  ResponsivePopoverContent,
  ResponsivePopoverTrigger,
} from "@/ui/menus/ResponsivePopover";
import { isCoarsePointer } from "@/ui/pointer";
import { SoundTile } from "./SoundTile";
import {
  DEFAULT_SOUND_EMOJI,
  joinSoundLabel,
  SOUND_LABEL_MAX,
  type SoundLabelValues,
} from "./sound-label";

const texts = "ulmera.soundboard.add";

type Props = {
  /** Of a sound that isn't there yet. */
  fileName?: string;
  /**
   * Read when the form mounts. To show another sound's values, the caller has to mount a new form,
   * for example by giving it another key.
   */
  initial?: SoundLabelValues;
  submitLabel: string;
  onCancel?: () => void;
  /** Tells of its own failures. */
  onSubmit: (values: SoundLabelValues) => Promise<void>;
};

/** Gives a sound its emoji and its name. */
export function SoundLabelForm({
  fileName,
  initial = { emoji: "", name: "" },
  submitLabel,
  onCancel,
  onSubmit,
}: Props) {
  const translate = useTranslate();
  // In this mode the library checks nothing before the first submit. Earlier checks come from
  // `check` below.
  const form = useForm({ mode: "onSubmit", defaultValues: initial });
  const { errors, isSubmitting } = form.formState;
  const values = useWatch({ control: form.control });
  // The picker takes the focus from the field: leaving it says nothing yet, what follows does.
  const [wasLeft, setLeft] = useState(false);
  // Someone who is still typing a first name sees no error yet. A new emoji comes through here as
  // well, because it counts towards the length that is checked on the name.
  const check = () => {
    if (wasLeft || form.formState.isSubmitted) void form.trigger("name");
  };
  const name = form.register("name", {
    // Gives true when the name is fine and otherwise the text of the error. The second argument
    // holds the other values of the form, which is how the emoji gets in.
    validate: (typed, { emoji }) => {
      if (!typed.trim()) return translate(`${texts}.nameRequired`);
      // Spreading counts code points, so 🎉 counts as 1 where `length` would say 2. The input's
      // maxLength sees the name alone, so a name that fits the field can still be too long once
      // the emoji is joined to it.
      const isTooLong = [...joinSoundLabel(emoji, typed)].length > SOUND_LABEL_MAX;
      return !isTooLong || translate(`${texts}.labelTooLong`, { max: SOUND_LABEL_MAX });
    },
    // Only takes note and checks nothing, so opening the picker brings up no error.
    onBlur: () => setLeft(true),
    onChange: check,
  });
  const setEmoji = (emoji: string) => {
    // The value has to be set before the check, which reads the emoji from the form.
    form.setValue("emoji", emoji);
    check();
  };
  // The caller reports its own failures, so a rejection ends here instead of going unhandled. The
  // submit button stays disabled until the promise settles, which keeps a second press from
  // sending the same values again.
  const submit = form.handleSubmit((valid) => onSubmit(valid).catch(() => {}));
  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-4">
      {fileName && (
        <p className="flex min-w-0 items-center gap-2 text-muted-foreground">
          <FileMusic aria-hidden="true" className="size-4 shrink-0" />
          <span className="truncate">{fileName}</span>
        </p>
      )}
      <EmojiField emoji={values.emoji ?? ""} name={values.name ?? ""} onChange={setEmoji} />
      <Field invalid={errors.name !== undefined}>
        <FieldLabel>{translate(`${texts}.nameLabel`)}</FieldLabel>
        <Input
          autoFocus={!isCoarsePointer()}
          autoComplete="off"
          maxLength={SOUND_LABEL_MAX}
          placeholder={translate(`${texts}.namePlaceholder`)}
          className="h-9"
          {...name}
        />
        <FieldError errors={[errors.name]} />
      </Field>
      <div className="flex justify-end gap-2">
        {onCancel && (
          <Button variant="secondary" onClick={onCancel}>
            {translate("common.actions.cancel")}
          </Button>
        )}
        <Button type="submit" disabled={isSubmitting}>
          {submitLabel}
        </Button>
      </div>
    </form>
  );
}

/**
 * An empty emoji means that none was chosen. The tile then shows the default one, the form's value
 * stays empty, and there is no button to clear it.
 */
type EmojiFieldProps = SoundLabelValues & { onChange: (emoji: string) => void };

/** Shows the sound as its button will look. */
function EmojiField({ emoji, name, onChange }: EmojiFieldProps) {
  const translate = useTranslate();
  // Held here so that a choice in the picker can close the popover.
  const [isOpen, setOpen] = useState(false);
  const label = translate(`${texts}.emojiLabel`);
  return (
    <Field>
      <span className="font-semibold text-sm">{label}</span>
      <div className="flex items-center gap-3.5">
        <span className="relative w-17 shrink-0">
          <ResponsivePopover open={isOpen} onOpenChange={setOpen}>
            <ResponsivePopoverTrigger asChild>
              <SoundTile
                emoji={emoji || DEFAULT_SOUND_EMOJI}
                name={joinSoundLabel("", name) || translate(`${texts}.namePlaceholder`)}
                aria-label={label}
                className="w-full"
              />
            </ResponsivePopoverTrigger>
            <ResponsivePopoverContent label={label} className="w-auto">
              <EmojiPicker
                compact
                className="in-data-sheet:mx-auto"
                onSelect={(chosen) => {
                  onChange(chosen);
                  setOpen(false);
                }}
              />
            </ResponsivePopoverContent>
          </ResponsivePopover>
          {emoji && (
            <button
              type="button"
              aria-label={translate(`${texts}.emojiClear`)}
              onClick={() => onChange("")}
              className={`-top-1.5 -right-1.5 absolute grid size-5 place-items-center rounded-full bg-muted shadow-[0_0_0_2px_hsl(var(--popover))] after:absolute after:-inset-2 ${focusRing}`}
            >
              <X aria-hidden="true" className="size-3 stroke-2" />
            </button>
          )}
        </span>
        <span className="text-muted-foreground text-xs">{translate(`${texts}.emojiHint`)}</span>
      </div>
    </Field>
  );
}
