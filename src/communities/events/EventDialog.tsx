/*
 * Shows the dialog in which an event is planned or changed. EventDialog holds what outlives a
 * single form: the chosen length and repetition, and the texts of an unfinished new event.
 * EventForm holds the moment and the text fields, and writes those texts back to its parent's ref
 * with each change. On submit the texts pass the schema and join moment, length and repetition in
 * a draft. Only if the start of that draft is allowed does upsertEvent get its fields; success
 * clears the kept texts and closes the dialog, failure leaves the form as it is.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import type { ChatEvent } from "@proto/ulmera/v1/domain/event_pb";
import { CalendarPlus } from "lucide-react";
import { type FormEvent, type RefObject, useRef, useState } from "react";
import { Controller, useForm } from "react-hook-form";
import * as z from "zod/mini";
import { ulmera } from "@/client/current-client";
import { translate, useTranslate } from "@/i18n/i18n";
import { uuidToString } from "@/schema/ids";
import { pageLog } from "@/telemetry/page-log";
import { startOfDay } from "@/text/dates";
import { perLanguage } from "@/text/per-language";
import { Field, FieldError } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { Textarea } from "@/ui/controls/Textarea";
import {
  DialogBody,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";
import { isCoarsePointer } from "@/ui/pointer";
import { useIsHere } from "@/ui/use-is-here";
import { MomentPicker } from "@/widgets/moment/MomentPicker";
import { defaultScheduleTime, type Moment, momentAt, timeOf } from "@/widgets/moment/moment";
import { EventChatSelect, EventDurationSelect, EventRepeatSelect } from "./EventSelects";
import {
  EVENT_DESCRIPTION_MAX,
  EVENT_TITLE_MAX,
  fieldsOfDraft,
  isStartAllowed,
  type RepeatChoice,
  repeatOf,
  startOfDraft,
} from "./event-draft";

export type EventDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Without a chat and an event the user chooses where it takes place. */
  presetChatId?: string;
  /**
   * Its presence turns planning into changing: the labels differ, the chat can't be chosen, and
   * the fields begin with what the event has.
   */
  editEvent?: ChatEvent;
  /**
   * In epoch milliseconds. Only a new event begins with it, since an edited one brings its own
   * start; but in either case each opening then forgets the last chosen length and repetition.
   */
  initialStartMs?: number;
};

/**
 * Called without arguments it gives the formatter to use. The h23 cycle writes midnight as 00,
 * also in languages that would otherwise use AM and PM.
 */
const formatMoment = perLanguage(
  (language) =>
    new Intl.DateTimeFormat(language, {
      day: "numeric",
      month: "long",
      hour: "2-digit",
      minute: "2-digit",
      hourCycle: "h23",
    }),
);

/**
 * The checks run in order, so lengths are measured on the cleaned title: "  Tea   at  five "
 * becomes "Tea at five", 11 characters, and a title of mere spaces becomes empty and is refused. A
 * description is trimmed only at its ends and keeps its line breaks. The messages are functions,
 * so that they are translated when a check fails and not when the module loads.
 */
const schema = z.object({
  chatId: z
    .string()
    .check(z.minLength(1, { error: () => translate("ulmera.events.dialog.chatRequired") })),
  title: z.string().check(
    z.trim(),
    z.overwrite((title) => title.replace(/\s+/g, " ")),
    z.minLength(1, { error: () => translate("ulmera.events.dialog.titleRequired") }),
    z.maxLength(EVENT_TITLE_MAX),
  ),
  description: z.string().check(z.trim(), z.maxLength(EVENT_DESCRIPTION_MAX)),
});

type Texts = { readonly chatId: string; readonly title: string; readonly description: string };
/** Of a new event, by the chat that it was begun in: closing the dialog by mistake loses nothing. */
const noTexts: Texts = { chatId: "", title: "", description: "" };

/**
 * Plans an event, or changes one. What was last chosen for length and repetition stays, unless each
 * opening has a time of its own.
 */
export function EventDialog({ open, onOpenChange, ...form }: EventDialogProps) {
  const translate = useTranslate();
  const { editEvent, presetChatId, initialStartMs } = form;
  // Null means that nothing was chosen, so the value follows the event, and for a new event falls
  // back to 60. With an event of 90 minutes, null shows 90 and a choice of 30 shows 30.
  const [chosenMin, setDurationMin] = useState<number | null>(null);
  const [chosenRepeat, setRepeat] = useState<RepeatChoice | null>(null);
  const durationMin = chosenMin ?? editEvent?.durationMin ?? 60;
  const repeat = chosenRepeat ?? repeatOf(editEvent);
  const [wasOpen, setWasOpen] = useState(open);
  // State is set while rendering, so React starts over before it draws the form, and the old
  // choices never appear. Recording the new value of open first is what ends the repetition.
  // Closing resets nothing.
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open && initialStartMs !== undefined) {
      setDurationMin(null);
      setRepeat(null);
    }
  }
  // A ref, since typing needn't redraw the dialog. It lives here because the form loses its own
  // state when it is drawn anew.
  const unsaved = useRef(noTexts);
  const title = editEvent ? "ulmera.events.dialog.editTitle" : "ulmera.events.dialog.title";
  // The form's key joins event, chat and proposed start: if one of them changes, React discards
  // the form with its chosen moment and typed fields and begins another.
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent
        fullscreen
        aria-describedby={undefined}
        // Else the keyboard of a phone hides half of the form before it was read.
        shouldFocusContent={isCoarsePointer()}
        className="sm:max-w-89"
      >
        <DialogHeader>
          <DialogTitle>{translate(title)}</DialogTitle>
        </DialogHeader>
        <EventForm
          key={`${uuidToString(editEvent?.id)} ${presetChatId} ${initialStartMs}`}
          {...form}
          {...{ durationMin, setDurationMin, repeat, setRepeat, unsaved }}
          onDone={() => onOpenChange(false)}
        />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

type FormProps = Omit<EventDialogProps, "open" | "onOpenChange"> & {
  durationMin: number;
  setDurationMin: (minutes: number) => void;
  repeat: RepeatChoice;
  setRepeat: (repeat: RepeatChoice) => void;
  unsaved: RefObject<Texts>;
  onDone: () => void;
};

/**
 * Drawn anew with each opening. What others change meanwhile shows where nothing was chosen yet: saving
 * must neither take away what was typed nor bring back what the event no longer is.
 */
function EventForm({ editEvent, presetChatId, initialStartMs, onDone, ...props }: FormProps) {
  const translate = useTranslate();
  const { durationMin, repeat, unsaved } = props;
  // Read once, as keepTexts writes the ref with each change and the form must not be fed its own
  // input. Texts begun in another chat are left out; without a preset chat both sides are "" and
  // match.
  const [typed] = useState(() => {
    const isOfOtherChat = unsaved.current.chatId !== (presetChatId ?? "");
    return isOfOtherChat ? noTexts : unsaved.current;
  });
  const isHere = useIsHere();
  // Fixed at the first render; otherwise the default would move on with the clock while the user
  // fills in the form.
  const [proposedMs] = useState(() => initialStartMs ?? defaultScheduleTime(Date.now()));
  const [chosen, setMoment] = useState<Moment | null>(null);
  const moment = chosen ?? momentAt(editEvent ? Number(editEvent.startsAtMs) : proposedMs);
  // Null lets the calendar follow the month of the chosen moment; once the user has turned a page,
  // that month stays.
  const [shownMonth, setMonth] = useState<Date | null>(null);
  const [isPast, setPast] = useState(false);
  // Passing values instead of defaultValues lets later changes of the event reach the form, while
  // keepDirtyValues spares the fields the user has edited. If someone else renames the event, the
  // new title shows unless this user has already typed one.
  const { control, register, handleSubmit, formState, getValues } = useForm({
    resolver: zodResolver(schema),
    // Not when a field is left: a complaint would move the calendar away under the pointer.
    mode: "onSubmit",
    values: {
      chatId: uuidToString(editEvent?.chatId) ?? presetChatId ?? "",
      title: (editEvent ?? typed).title,
      description: (editEvent ?? typed).description,
    },
    resetOptions: { keepDirtyValues: true },
  });
  const { errors, isSubmitting } = formState;

  const save = handleSubmit(async ({ chatId, ...texts }) => {
    const draft = { ...texts, moment, durationMin, repeat };
    // Checked on saving with the current time, since a start that was still ahead when picked may
    // have passed by now. The flag is set either way, so that an earlier complaint disappears.
    const isAllowed = isStartAllowed(startOfDraft(draft, editEvent), editEvent, Date.now());
    setPast(!isAllowed);
    if (!isAllowed) return;
    const { events, stores } = ulmera();
    // Remembered by identity: keepTexts stores a new object with each change, so whatever was
    // typed during the request is a different object and isn't cleared below.
    const sent = unsaved.current;
    try {
      await events.upsertEvent(chatId, fieldsOfDraft(draft, editEvent, stores.chats.get(chatId)));
      // After a long wait the user may be at another event.
      if (unsaved.current === sent) unsaved.current = noTexts;
      if (isHere()) onDone();
    } catch (error) {
      // The error ends here, so the submission counts as finished, the button stops loading and
      // the user can try again with everything still in place.
      pageLog("web", "error", "[events] upsert failed", { err: String(error) });
      toastError("ulmera.events.dialog.failed", error);
    }
  });
  const submit = (event: FormEvent) => {
    // React hands it on to the form that the dialog was opened from.
    event.stopPropagation();
    void save(event);
  };

  // The chat is stored as the preset one, not the one picked in the form, because the next opening
  // compares it with its own preset. An edited event keeps nothing, for its texts come from the
  // event.
  const keepTexts = () => {
    if (!editEvent) unsaved.current = { ...getValues(), chatId: presetChatId ?? "" };
  };

  // Days before today can't be picked, except the day on which the edited event starts. Today
  // stays open as a whole, even for hours gone by; the exact time is checked on saving.
  const today = startOfDay(new Date());
  const ownDay = editEvent && startOfDay(new Date(Number(editEvent.startsAtMs)));
  const isOver = (day: Date) => startOfDay(day) < today && startOfDay(day) !== ownDay;
  const at = formatMoment().format(timeOf(moment));
  const [titleText, descriptionText] = [
    translate("ulmera.events.dialog.titlePlaceholder"),
    translate("ulmera.events.dialog.descriptionPlaceholder"),
  ];
  // The browser's own validation is off so that the messages of the schema show instead. Whether a
  // custom rule is offered depends on the event and not on the current choice, so the user can
  // return to it after trying another.
  return (
    <DialogForm noValidate onSubmit={submit} onChange={keepTexts}>
      <DialogBody className="flex flex-col gap-2">
        {!presetChatId && !editEvent && (
          <Field invalid={errors.chatId !== undefined}>
            <Controller
              control={control}
              name="chatId"
              render={({ field }) => (
                <EventChatSelect
                  value={field.value}
                  onChange={field.onChange}
                  onBlur={field.onBlur}
                />
              )}
            />
            <FieldError>{errors.chatId?.message}</FieldError>
          </Field>
        )}
        <Field invalid={errors.title !== undefined}>
          <Input
            autoComplete="off"
            maxLength={EVENT_TITLE_MAX}
            aria-label={titleText}
            placeholder={titleText}
            className="h-9"
            {...register("title")}
          />
          <FieldError>{errors.title?.message}</FieldError>
        </Field>
        <Textarea
          rows={2}
          maxLength={EVENT_DESCRIPTION_MAX}
          aria-label={descriptionText}
          placeholder={descriptionText}
          className="max-h-40 shrink-0"
          {...register("description")}
        />
        <MomentPicker
          value={moment}
          onChange={setMoment}
          month={shownMonth ?? moment.day}
          onMonthChange={setMonth}
          disabled={isOver}
        />
        {isPast && (
          <p role="alert" className="text-right text-destructive-text text-xs">
            {translate("ulmera.events.dialog.pastDate")}
          </p>
        )}
        <div className="grid grid-cols-[6.5rem_minmax(0,1fr)] gap-2">
          <EventDurationSelect value={durationMin} onChange={props.setDurationMin} />
          <EventRepeatSelect
            value={repeat}
            onChange={props.setRepeat}
            hasCustom={editEvent !== undefined && repeatOf(editEvent) === "custom"}
          />
        </div>
      </DialogBody>
      <DialogSubmit
        loading={isSubmitting}
        className="w-full"
        pageChildren={translate(editEvent ? "common.actions.save" : "ulmera.common.actions.create")}
      >
        <CalendarPlus />
        <span className="truncate">
          {translate(editEvent ? "ulmera.events.dialog.saveAt" : "ulmera.events.dialog.createAt", {
            at,
          })}
        </span>
      </DialogSubmit>
    </DialogForm>
  );
}
