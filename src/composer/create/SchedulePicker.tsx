/*
 * Offers a few preset moments and a picker for any other, and hands the chosen one on in
 * milliseconds. The form keeps the choice as the parts that the picker edits: a preset is split
 * into parts by `momentAt`, and `timeOf` joins them again for comparing, labelling and confirming.
 * A confirmed time goes to `onPick` first, then the dialog asks its owner to close it. Whether a
 * choice is still to come is judged twice, against a stored clock while drawing and against the
 * real one on confirming.
 */
import { Clock3, type LucideIcon, Moon, Sunrise } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { startOfDay } from "@/text/dates";
import { perLanguage } from "@/text/per-language";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { focusRing } from "@/ui/controls/styles";
import { DialogBody, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { MomentPicker } from "@/widgets/moment/MomentPicker";
import { defaultScheduleTime, momentAt, timeOf } from "@/widgets/moment/moment";
import { type SchedulePreset, schedulePresets } from "./schedule-times";

export type SchedulePickerProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Gets the moment that was chosen, in milliseconds since 1970. */
  onPick: (sendAtMs: number) => void;
};

/**
 * The year is left out, so a moment a year later reads the same on the button.
 */
const moment = perLanguage(
  (language) =>
    new Intl.DateTimeFormat(language, {
      day: "numeric",
      month: "long",
      hour: "2-digit",
      minute: "2-digit",
    }),
);

/**
 * Typed by the preset keys, so a new preset doesn't compile until it has an icon here.
 */
const icons: Record<SchedulePreset["key"], LucideIcon> = {
  inHour: Clock3,
  thisEvening: Moon,
  tomorrowMorning: Sunrise,
};

/** Chooses when a message is sent. */
export function SchedulePicker({ open, onOpenChange, onPick }: SchedulePickerProps) {
  const translate = useTranslate();
  const pick = (sendAtMs: number) => {
    onPick(sendAtMs);
    onOpenChange(false);
  };
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent className="sm:max-w-89">
        <DialogHeader>
          <DialogTitle>{translate("ulmera.middle.schedule.title")}</DialogTitle>
        </DialogHeader>
        <MomentForm onPick={pick} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/** Drawn anew with each opening, which begins with what is likely by then. */
function MomentForm({ onPick }: { onPick: (sendAtMs: number) => void }) {
  const translate = useTranslate();
  // Kept in state rather than read at each drawing: the presets, the first choice, the closed days
  // and the button all start from one moment. Only a confirmation that comes too late moves it on.
  const [now, setNow] = useState(Date.now);
  // Worked out once; these stay as they are even when `now` moves on.
  const [presets] = useState(() => schedulePresets(now));
  const [chosen, setChosen] = useState(() => momentAt(defaultScheduleTime(now)));
  // Apart from the choice, so that turning to another month leaves the chosen moment alone.
  const [month, setMonth] = useState(chosen.day);

  const time = timeOf(chosen);
  const isToCome = time > now;
  // Sets the month as well: on 31 March, tomorrow morning is 1 April, which lies in another month
  // than the one shown.
  const choosePreset = (preset: SchedulePreset) => {
    const parts = momentAt(preset.time);
    setChosen(parts);
    setMonth(parts.day);
  };
  // Chosen 14:05 and confirmed at 14:06, nothing is handed on; `now` becomes 14:06, so the button
  // is disabled until a later moment is chosen.
  const confirm = () => {
    const current = Date.now();
    // The dialog may have stood open until the moment was over.
    if (time > current) onPick(time);
    else setNow(current);
  };

  return (
    <>
      <DialogBody className="flex flex-col gap-4">
        <div className="grid auto-cols-fr grid-flow-col gap-2">
          {presets.map((preset) => {
            const Icon = icons[preset.key];
            return (
              <button
                key={preset.key}
                type="button"
                aria-pressed={preset.time === time}
                onClick={() => choosePreset(preset)}
                className={cn(
                  "flex min-h-16 flex-col items-center justify-center gap-1 rounded-lg bg-tint-rest px-1 py-1.5 text-center font-semibold text-xs transition-colors hover:bg-tint-hover",
                  "aria-pressed:bg-primary-soft aria-pressed:text-primary-soft-foreground",
                  focusRing,
                )}
              >
                <Icon className="size-4 shrink-0 opacity-75" />
                {translate(`ulmera.middle.schedule.${preset.key}`)}
              </button>
            );
          })}
        </div>
        <MomentPicker
          value={chosen}
          onChange={setChosen}
          month={month}
          onMonthChange={setMonth}
          disabled={{ before: new Date(startOfDay(new Date(now))) }}
        />
      </DialogBody>
      <Button disabled={!isToCome} className="w-full" onClick={confirm}>
        {isToCome
          ? translate("ulmera.middle.schedule.confirmAt", { at: moment().format(time) })
          : translate("ulmera.middle.schedule.confirm")}
      </Button>
    </>
  );
}
