/*
 * Shows the feedback form in a dialog and sends what was entered. The form library holds and
 * validates category, text and checkbox, while screenshots live in a state beside it. What is
 * unsent can be set aside, the text through `useSetAside` and the files in `screenshotsAside`, and
 * the next form starts with it; a successful send clears both. The number of the opening keys the
 * form and later tells whether the form that sent is still the one shown.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { type ClipboardEvent, type KeyboardEvent, useEffect, useState } from "react";
import { Controller, useForm, useWatch } from "react-hook-form";
import { toast } from "sonner";
import * as z from "zod/mini";
import { clientValue } from "@/client/client-value";
import { translate as translateNow, useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { noteUnsavedWork, unsavedUntilDone, useUnsavedWork } from "@/lib/unsaved-work";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { feedbackCategoryOf, PATH_LINK_FEEDBACK_CATEGORIES } from "@/text/path-links";
import { Button } from "@/ui/controls/Button";
import { Checkbox } from "@/ui/controls/Checkbox";
import { Field, FieldDescription, FieldError, FieldLabel } from "@/ui/controls/Field";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { Textarea } from "@/ui/controls/Textarea";
import {
  DialogBody,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { FeedbackScreenshots } from "./FeedbackScreenshots";
import { closeFeedbackDialog, feedbackDialogStore, isOpeningShown } from "./feedback-dialog";
import { canAddScreenshot, type Screenshot, withPicked } from "./screenshots";
import { feedbackErrorKey, isTelemetryActive, submitFeedback } from "./submit-feedback";

const texts = "ulmera.app.feedback";

const FEEDBACK_TEXT_MIN = 10;
const FEEDBACK_TEXT_MAX = 4000;

/**
 * Trimming comes before the length checks, so ten spaces count as 0 characters and are too short.
 * The messages are functions, so they are translated when a check fails and not when the module
 * loads.
 */
const feedbackSchema = z.object({
  category: z.enum(PATH_LINK_FEEDBACK_CATEGORIES),
  text: z.string().check(
    z.trim(),
    z.minLength(FEEDBACK_TEXT_MIN, {
      error: () => translateNow(`${texts}.text.tooShort`, { min: FEEDBACK_TEXT_MIN }),
    }),
    z.maxLength(FEEDBACK_TEXT_MAX, {
      error: () => translateNow(`${texts}.text.tooLong`, { max: FEEDBACK_TEXT_MAX }),
    }),
  ),
  includeTechnical: z.boolean(),
});
type FeedbackDraft = z.infer<typeof feedbackSchema>;

/**
 * Has no category: that is taken from the dialog's store for each form.
 */
const DEFAULT_FEEDBACK_DRAFT = { text: "", includeTechnical: true };

/** Files can't wait beside the text: they do so in memory. */
const screenshotsAside = clientValue<readonly Screenshot[]>([]);
// Covers the files while no form holds them; `useUnsavedWork` in the form covers them while one
// does.
noteUnsavedWork(() => screenshotsAside.get().length > 0);

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** Takes what people want to tell the makers of the app. */
export function FeedbackDialog(props: Props) {
  // A new number gives the form a new key, so React discards the old one and the defaults are read
  // afresh.
  const { opening } = useValue(feedbackDialogStore);
  return (
    <ResponsiveDialog {...props}>
      <ResponsiveDialogContent fullscreen onOpenAutoFocus={focusText}>
        <FeedbackForm key={opening} opening={opening} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/** Not earlier: a dialog that closes in the same moment would take the focus back. */
function focusText(event: Event) {
  // Keeps the dialog from focusing an element of its own choice, so the text field gets the focus.
  event.preventDefault();
  (event.currentTarget as HTMLElement).querySelector("textarea")?.focus();
}

function FeedbackForm({ opening }: { opening: number }) {
  const translate = useTranslate();
  // Kept in state, so that later renders still see the values this form began with.
  const [before] = useState(() => valuesSetAside<FeedbackDraft>("feedback"));
  // Later entries win: what was set aside replaces the defaults, and the category comes last, from
  // what the dialog was opened for. The form holds the category's link name, so the name is looked
  // up whose `feedbackCategoryOf` equals the stored one.
  const form = useForm<FeedbackDraft>({
    resolver: zodResolver(feedbackSchema),
    mode: "onTouched",
    defaultValues: {
      ...DEFAULT_FEEDBACK_DRAFT,
      ...before,
      category: PATH_LINK_FEEDBACK_CATEGORIES.find(
        (name) => feedbackCategoryOf(name) === feedbackDialogStore.get().category,
      ),
    },
  });
  const { errors, isSubmitting } = form.formState;
  const [screenshots, setScreenshots] = useState(screenshotsAside.get());
  // The state above has taken the files over by the time this runs. Emptied in an effect because
  // rendering must not change a store.
  useEffect(() => screenshotsAside.set([]), []);
  // Files are put aside even when there is no text. Without text the result is null, so a changed
  // checkbox alone isn't kept.
  const forget = useSetAside("feedback", () => {
    screenshotsAside.set(screenshots);
    const { text, includeTechnical } = form.getValues();
    return text ? { text, includeTechnical } : null;
  });
  useUnsavedWork(screenshots.length > 0);
  const [screenshotError, setScreenshotError] = useState<string | null>(null);
  // When this is false, the checkbox shows unticked and locked, whatever value the form holds, and
  // its description says that it is unavailable.
  const canAttach = isTelemetryActive();

  // Shared by the file chooser and by pasting. An empty list, as from pasting plain text, returns
  // early and so leaves an earlier error standing. Otherwise the new list is taken even if there
  // was a problem, and a pick without one clears the message.
  const pick = (files: readonly File[]) => {
    if (files.length === 0 || !canAddScreenshot(screenshots.length)) return;
    const picked = withPicked(screenshots, files);
    setScreenshots(picked.screenshots);
    setScreenshotError(picked.problem ? translate(`${texts}.errors.${picked.problem}`) : null);
  };
  /** The text of what is pasted goes where it always goes. */
  const pickPasted = ({ clipboardData }: ClipboardEvent) =>
    pick(
      [...clipboardData.items]
        .filter(({ kind, type }) => kind === "file" && type.startsWith("image/"))
        .flatMap((item) => item.getAsFile() ?? []),
    );

  // Runs only with values that passed the schema, so the text is already trimmed. The category is
  // split off because the form's name for it has to be translated into the one that is sent.
  const submit = form.handleSubmit(async ({ category, ...draft }) => {
    try {
      await unsavedUntilDone(
        submitFeedback({
          ...draft,
          category: feedbackCategoryOf(category),
          screenshots: screenshots.map(({ file }) => file),
        }),
      );
      // Reached only after a successful send; a failure leaves text and files in place for another
      // try. The store is emptied as well, since the files may have been set aside if the form
      // went away while sending.
      forget();
      screenshotsAside.set([]);
    } catch (error) {
      const { key, params } = feedbackErrorKey(error);
      const message = translateNow(key, params);
      // Sending may outlast the form. If this opening is no longer shown, an error set on its form
      // would go unseen, so a toast carries it.
      if (isOpeningShown(opening)) form.setError("root", { message });
      else toast.error(message);
    }
  });
  const submitByKey = (event: KeyboardEvent) => {
    // Enter alone stays a line break in the text; with Ctrl or Cmd it submits.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey)) return;
    event.preventDefault();
    // Read from the form at the time of the key press, so that holding the keys down doesn't send
    // the same feedback repeatedly.
    if (!form.formState.isSubmitting) void submit();
  };

  return (
    <DialogForm noValidate onSubmit={submit} onKeyDown={submitByKey}>
      <DialogHeader>
        <DialogTitle>{translate(`${texts}.title`)}</DialogTitle>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        <Controller
          control={form.control}
          name="category"
          render={({ field: { value, onChange } }) => (
            <SegmentedControl
              aria-label={translate(`${texts}.title`)}
              value={value}
              onChange={onChange}
              options={PATH_LINK_FEEDBACK_CATEGORIES.map((name) => ({
                value: name,
                label: translate(`${texts}.categories.${name}`),
              }))}
              highlight="soft"
              className="shrink-0"
            />
          )}
        />
        <Field invalid={errors.text !== undefined}>
          <FieldLabel>{translate(`${texts}.text.label`)}</FieldLabel>
          <Textarea
            maxLength={FEEDBACK_TEXT_MAX}
            placeholder={translate(`${texts}.text.placeholder`)}
            onPaste={pickPasted}
            className="min-h-32"
            {...form.register("text")}
          />
          <div className="flex justify-between gap-3">
            <FieldError>{errors.text?.message}</FieldError>
            <span className="ml-auto shrink-0 text-muted-foreground text-xs tabular-nums">
              {translate(`${texts}.text.counter`, {
                count: useWatch({ control: form.control, name: "text" }).length,
                max: FEEDBACK_TEXT_MAX,
              })}
            </span>
          </div>
        </Field>
        <FeedbackScreenshots
          screenshots={screenshots}
          onRemove={(id) => setScreenshots(screenshots.filter((shown) => shown.id !== id))}
          onPick={pick}
          error={screenshotError}
        />
        <Field orientation="horizontal" className="items-start">
          <Controller
            control={form.control}
            name="includeTechnical"
            render={({ field: { value, onChange } }) => (
              <Checkbox
                checked={canAttach && value}
                disabled={!canAttach}
                onCheckedChange={(checked) => onChange(checked === true)}
              />
            )}
          />
          <div className="grid gap-0.5">
            <FieldLabel>{translate(`${texts}.technical.label`)}</FieldLabel>
            <FieldDescription className="text-pretty">
              {translate(`${texts}.technical.${canAttach ? "explanation" : "unavailable"}`)}
            </FieldDescription>
          </div>
        </Field>
        <FieldError>{errors.root?.message}</FieldError>
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={closeFeedbackDialog}>
          {translate(`${texts}.cancel`)}
        </Button>
        <DialogSubmit loading={isSubmitting}>{translate(`${texts}.submit`)}</DialogSubmit>
      </DialogFooter>
    </DialogForm>
  );
}
