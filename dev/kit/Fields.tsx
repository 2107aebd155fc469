/*
 * Shows form controls in their various states, in three separate sections: text inputs, selects
 * and a calendar. Most controls are uncontrolled and start from a default value or a placeholder,
 * so they need no handlers. The first select and the calendar instead keep their value in React
 * state and get it back on each render. The sections share no state and can be placed on their
 * own.
 */
import { useState } from "react";
import { Calendar } from "@/ui/controls/Calendar";
import { Checkbox } from "@/ui/controls/Checkbox";
import { Field, FieldDescription, FieldError, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { NativeSelect } from "@/ui/controls/NativeSelect";
import { PasswordInput } from "@/ui/controls/PasswordInput";
import { SearchInput } from "@/ui/controls/SearchInput";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectTrigger,
  SelectValue,
} from "@/ui/controls/Select";
import { Textarea } from "@/ui/controls/Textarea";
import { Section } from "./Section";
import { useSample } from "./sample";

/**
 * Puts the same parts in different conditions: plain with a description, invalid with an error,
 * and disabled. Inputs that stand without a Field have no visible label, so they carry an
 * aria-label instead.
 */
export function TextFields() {
  const sample = useSample();
  // The invalid example sets its flag on Field alone, while the disabled one sets it on both Field
  // and Input.
  return (
    <Section title="Text fields">
      <div className="grid gap-3">
        <SearchInput
          placeholder={sample("Search…", "Поиск…")}
          aria-label={sample("Search", "Поиск")}
        />
        <Field>
          <FieldLabel>{sample("Name", "Название")}</FieldLabel>
          <Input placeholder={sample("Harbour walks", "Прогулки у гавани")} />
          <FieldDescription>
            {sample("Everyone can see it", "Его видят все участники")}
          </FieldDescription>
        </Field>
        <Field invalid>
          <FieldLabel>{sample("E-mail", "Почта")}</FieldLabel>
          <Input defaultValue="nora@" />
          <FieldError>
            {sample("Enter a valid e-mail address", "Введите верный адрес почты")}
          </FieldError>
        </Field>
        <Field disabled>
          <FieldLabel>{sample("Address", "Адрес")}</FieldLabel>
          <Input defaultValue="studio-north" disabled />
        </Field>
        <Input size="lg" placeholder={sample("E-mail", "Почта")} aria-label="E-mail" />
        <PasswordInput defaultValue="lighthouse" aria-label={sample("Password", "Пароль")} />
        <Textarea
          aria-label={sample("About", "Описание")}
          defaultValue={sample(
            "Everything for the night-tour release. Decisions here, details in threads.",
            "Всё для выпуска ночных прогулок. Решения здесь, подробности в обсуждениях.",
          )}
        />
        <Input type="file" aria-label={sample("File", "Файл")} />
      </div>
    </Section>
  );
}

export function Selects() {
  const sample = useSample();
  // Drives the first select only. The starting value has to match the first entry of a row in
  // chats, otherwise no item corresponds to it.
  const [chat, setChat] = useState("lantern");
  // With as const each row is a fixed pair of value and name, which the destructuring below relies
  // on. Values must be unique, since they serve as React keys and tell the items apart.
  const chats = [
    ["saved", sample("Saved messages", "Избранное")],
    ["lantern", "Lantern launch"],
    ["studio", "Studio North"],
    ["news", "Lantern News"],
  ] as const;
  const label = sample("Chat", "Чат");
  // The same elements go into two selects. React allows this because elements are only
  // descriptions, and each place gets its own instances. The native select needs option elements,
  // so it maps chats again.
  const list = chats.map(([value, name]) => (
    <SelectItem key={value} value={value} disabled={value === "news"}>
      {name}
    </SelectItem>
  ));
  // The four selects differ in where their value comes from: the first is controlled by chat, the
  // second starts empty and shows its placeholder, the third is disabled and so has no content to
  // open, and the native one starts from defaultValue.
  return (
    <Section title="Select">
      <div className="grid gap-3">
        <Select value={chat} onValueChange={setChat}>
          <SelectTrigger aria-label={label}>
            <SelectValue />
          </SelectTrigger>
          <SelectContent position="popper">{list}</SelectContent>
        </Select>
        <Select>
          <SelectTrigger size="sm" aria-label={label}>
            <SelectValue placeholder={sample("Pick a chat", "Выберите чат")} />
          </SelectTrigger>
          <SelectContent>{list}</SelectContent>
        </Select>
        <Select disabled>
          <SelectTrigger aria-label={label}>
            <SelectValue placeholder={sample("Pick a chat", "Выберите чат")} />
          </SelectTrigger>
        </Select>
        <NativeSelect aria-label={label} defaultValue="lantern">
          {chats.map(([value, name]) => (
            <option key={value} value={value}>
              {name}
            </option>
          ))}
        </NativeSelect>
        <FieldLabel>
          <Field orientation="horizontal">
            <Checkbox defaultChecked />
            <div>
              <p className="font-semibold">{sample("Reminder", "Напоминание")}</p>
              <p className="text-muted-foreground text-xs">
                {sample("Ten minutes before the start", "За десять минут до начала")}
              </p>
            </div>
          </Field>
        </FieldLabel>
      </div>
    </Section>
  );
}

export function Dates() {
  // Months count from zero, so 4 means May: the selected day is 14 May 2026 in local time, and the
  // limit passed to disabled is 4 May 2026. The fixed day makes the starting month independent of
  // today's date. undefined is in the type so that the state can also hold no day.
  const [day, setDay] = useState<Date | undefined>(new Date(2026, 4, 14));
  return (
    <Section title="Calendar">
      <Calendar
        mode="single"
        selected={day}
        onSelect={setDay}
        defaultMonth={day}
        disabled={{ before: new Date(2026, 4, 4) }}
      />
    </Section>
  );
}
