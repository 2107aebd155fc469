/*
 * Provides the selects of the event form for chat, length and repetition. They share one compact
 * select and one option style, and each translates between its own values and the strings that the
 * underlying Select works with. None of them stores the choice: it comes in as value and goes out
 * through onChange, so the form stays the only owner.
 */
import type { ComponentProps, ReactNode } from "react";
import { EVENT_REPEAT_PRESETS } from "@/derived/events/repeat-presets";
import { useEventChatOptions } from "@/derived/events/use-event-chats";
import { useTranslate } from "@/i18n/i18n";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "@/ui/controls/Select";
import { EVENT_DURATION_PRESETS, EVENT_REPEAT_CUSTOM, type RepeatChoice } from "./event-draft";

/**
 * Value and handler keep the types of Select itself and reach it untouched through the rest props.
 */
type SmallSelectProps = Pick<ComponentProps<typeof Select>, "value" | "onValueChange"> & {
  label: string;
  placeholder?: string;
  onBlur?: () => void;
  children: ReactNode;
};

/**
 * The label is only read out, as no visible one stands beside the select.
 */
const SmallSelect = ({ label, placeholder, onBlur, children, ...props }: SmallSelectProps) => (
  <Select {...props}>
    <SelectTrigger
      size="sm"
      aria-label={label}
      onBlur={onBlur}
      className="w-full min-w-0 in-data-sheet:text-base"
    >
      <SelectValue placeholder={placeholder} />
    </SelectTrigger>
    <SelectContent position="popper">{children}</SelectContent>
  </Select>
);

const Option = ({ value, children }: { value: string; children: ReactNode }) => (
  <SelectItem value={value} className="min-h-9 py-1 text-sm">
    {children}
  </SelectItem>
);

type ChatSelectProps = { value: string; onChange: (chatId: string) => void; onBlur: () => void };

/** Where the event takes place. */
export function EventChatSelect({ value, onChange, onBlur }: ChatSelectProps) {
  const translate = useTranslate();
  const options = useEventChatOptions();
  // Serves as accessible name and as placeholder; the label inside the map below is another one,
  // that of the single chat.
  const label = translate("ulmera.events.dialog.chatPlaceholder");
  // With no chats to choose from, the opened list holds a sentence in place of options, so it
  // doesn't look broken.
  return (
    <SmallSelect
      label={label}
      placeholder={label}
      value={value}
      onValueChange={onChange}
      onBlur={onBlur}
    >
      {options.length === 0 && (
        <p className="max-w-72 px-3 py-2 text-muted-foreground text-sm">
          {translate("ulmera.events.dialog.noChats")}
        </p>
      )}
      {options.map(({ id, label }) => (
        <Option key={id} value={id}>
          {label}
        </Option>
      ))}
    </SmallSelect>
  );
}

type DurationProps = { value: number; onChange: (minutes: number) => void };

/**
 * Minutes turn into strings for the select and back into numbers on a choice. The current value
 * joins the presets, so that an unusual length can be shown and kept: with presets of 30 and 60, a
 * value of 45 gives 30, 60, 45, while 60 adds nothing, because the set drops duplicates.
 */
export function EventDurationSelect({ value, onChange }: DurationProps) {
  const translate = useTranslate();
  const unit = translate("ulmera.events.dialog.minutes");
  return (
    <SmallSelect
      label={unit}
      value={String(value)}
      onValueChange={(minutes) => onChange(Number(minutes))}
    >
      {[...new Set([...EVENT_DURATION_PRESETS, value])].map((minutes) => (
        <Option key={minutes} value={String(minutes)}>
          {`${minutes} ${unit}`}
        </Option>
      ))}
    </SmallSelect>
  );
}

type RepeatProps = {
  value: RepeatChoice;
  onChange: (repeat: RepeatChoice) => void;
  /** The event has a rule of its own, which may stay. */
  hasCustom: boolean;
};

export function EventRepeatSelect({ value, onChange, hasCustom }: RepeatProps) {
  const translate = useTranslate();
  // The map makes a new array, so adding the custom choice below doesn't change the shared
  // presets.
  const choices: RepeatChoice[] = EVENT_REPEAT_PRESETS.map(({ id }) => id);
  if (hasCustom) choices.push(EVENT_REPEAT_CUSTOM);
  // The choice is part of the translation key, so a new preset also needs a text under that key.
  const textOf = (choice: RepeatChoice) => translate(`ulmera.events.dialog.repeat.${choice}`);
  return (
    <SmallSelect
      label={textOf(value)}
      value={value}
      onValueChange={(choice) => onChange(choice as RepeatChoice)}
    >
      {choices.map((choice) => (
        <Option key={choice} value={choice}>
          {textOf(choice)}
        </Option>
      ))}
    </SmallSelect>
  );
}
