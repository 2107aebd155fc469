import { Clock3, type LucideIcon, Moon, Sunrise } from "lucide-react";
import { type TouchEvent, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { startOfDay } from "@/text/dates";
import { perLanguage } from "@/text/per-language";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Calendar } from "@/ui/controls/Calendar";
import { focusRing } from "@/ui/controls/styles";
import { DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import {
  atTimeOfDay,
  defaultScheduleTime,
  HOUR_OPTIONS,
  minuteOptions,
  type SchedulePreset,
  schedulePresets,
  twoDigits,
} from "./schedule-times";
import { TimeSelect } from "./TimeSelect";

export type SchedulePickerProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Gets the moment that was chosen, in milliseconds since 1970. */
  onPick: (sendAtMs: number) => void;
};

const moment = perLanguage(
  (language) =>
    new Intl.DateTimeFormat(language, {
      day: "numeric",
      month: "long",
      hour: "2-digit",
      minute: "2-digit",
    }),
);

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

/** What a moment consists of while it is being chosen. */
const partsOf = (time: number) => {
  const date = new Date(time);
  return { day: date, hour: twoDigits(date.getHours()), minute: twoDigits(date.getMinutes()) };
};

/** Drawn anew with each opening, which begins with what is likely by then. */
function MomentForm({ onPick }: { onPick: (sendAtMs: number) => void }) {
  const translate = useTranslate();
  const [now, setNow] = useState(Date.now);
  const [presets] = useState(() => schedulePresets(now));
  const [chosen, setChosen] = useState(() => partsOf(defaultScheduleTime(now)));
  const [month, setMonth] = useState(chosen.day);
  const swipe = useMonthSwipe(month, setMonth);

  const time = atTimeOfDay(chosen.day, Number(chosen.hour), Number(chosen.minute));
  const isToCome = time > now;
  const choosePreset = (preset: SchedulePreset) => {
    const parts = partsOf(preset.time);
    setChosen(parts);
    setMonth(parts.day);
  };
  const confirm = () => {
    const current = Date.now();
    // The dialog may have stood open until the moment was over.
    if (time > current) onPick(time);
    else setNow(current);
  };

  return (
    <>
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
      <div className="touch-pan-y overflow-hidden" {...swipe}>
        <Calendar
          mode="single"
          required
          selected={chosen.day}
          onSelect={(day) => setChosen({ ...chosen, day })}
          month={month}
          onMonthChange={setMonth}
          disabled={{ before: new Date(startOfDay(new Date(now))) }}
          className="w-full"
        />
      </div>
      <div className="flex items-center gap-2 text-sm">
        <span className="flex-1 font-semibold">
          {translate("ulmera.middle.schedule.timeLabel")}
        </span>
        <TimeSelect
          label={`${translate("ulmera.middle.schedule.timeLabel")}, HH`}
          options={HOUR_OPTIONS}
          value={chosen.hour}
          onChange={(hour) => setChosen({ ...chosen, hour })}
        />
        :
        <TimeSelect
          label={`${translate("ulmera.middle.schedule.timeLabel")}, MM`}
          options={minuteOptions(chosen.minute)}
          value={chosen.minute}
          onChange={(minute) => setChosen({ ...chosen, minute })}
        />
      </div>
      <Button disabled={!isToCome} className="w-full" onClick={confirm}>
        {isToCome
          ? translate("ulmera.middle.schedule.confirmAt", { at: moment().format(time) })
          : translate("ulmera.middle.schedule.confirm")}
      </Button>
    </>
  );
}

const swipeDistance = 40;

/** A finger that moves sideways turns the calendar's pages. */
function useMonthSwipe(month: Date, onMonthChange: (month: Date) => void) {
  const start = useRef<number | null>(null);
  return {
    onTouchStart: (event: TouchEvent) => {
      start.current = event.touches[0]?.clientX ?? null;
    },
    onTouchEnd: (event: TouchEvent) => {
      const from = start.current;
      start.current = null;
      const to = event.changedTouches[0]?.clientX;
      if (from === null || to === undefined || Math.abs(to - from) < swipeDistance) return;
      const step = to < from ? 1 : -1;
      onMonthChange(new Date(month.getFullYear(), month.getMonth() + step, 1));
    },
  };
}
