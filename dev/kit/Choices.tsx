/*
 * Shows form controls in three sections: switches, checkboxes and radios in their states, then
 * sliders, progress bars and groups, then setting rows. Many of the controls are uncontrolled and
 * start from a default. The segmented controls and the archive switch instead read their value
 * from state in the section around them and write it back through their change handler.
 */
import { useId, useState } from "react";
import { Checkbox } from "@/ui/controls/Checkbox";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { LanguageSwitch } from "@/ui/controls/LanguageSwitch";
import { Progress } from "@/ui/controls/Progress";
import { RadioGroup, RadioGroupItem } from "@/ui/controls/RadioGroup";
import { SegmentedControl } from "@/ui/controls/SegmentedControl";
import { SettingRow, SwitchRow } from "@/ui/controls/SettingRow";
import { Slider } from "@/ui/controls/Slider";
import { Switch } from "@/ui/controls/Switch";
import { ToggleGroup, ToggleGroupItem } from "@/ui/controls/ToggleGroup";
import { Section } from "./Section";
import { useSample } from "./sample";

/**
 * Controls with defaultChecked, or with no value at all, keep their own state and can be tried
 * out. The mixed checkbox is different: checked is fixed to "indeterminate" with no handler to
 * change it, so the example holds that look. The radio items belong to one group that starts at
 * "high", so choosing "low" replaces it.
 */
export function Choices() {
  const sample = useSample();
  const disabled = sample("Disabled", "Недоступно");
  return (
    <Section title="Choice">
      <div className="flex flex-wrap gap-x-6 gap-y-4 text-[0.8125rem] [&_label]:flex [&_label]:items-center [&_label]:gap-2">
        <Labelled text={sample("On", "Вкл.")} control={(id) => <Switch id={id} defaultChecked />} />
        <Labelled text={sample("Off", "Выкл.")} control={(id) => <Switch id={id} />} />
        <Labelled
          text={sample("Small", "Малый")}
          control={(id) => <Switch id={id} size="sm" defaultChecked />}
        />
        <Labelled text={disabled} control={(id) => <Switch id={id} defaultChecked disabled />} />
        <Labelled
          text={sample("Invalid", "Ошибка")}
          control={(id) => <Switch id={id} aria-invalid />}
        />
        <Labelled
          text={sample("Checked", "Отмечен")}
          control={(id) => <Checkbox id={id} defaultChecked />}
        />
        <Labelled text={sample("Empty", "Пустой")} control={(id) => <Checkbox id={id} />} />
        <Labelled
          text={sample("Mixed", "Часть")}
          control={(id) => <Checkbox id={id} checked="indeterminate" />}
        />
        <Labelled
          text={sample("Invalid", "Ошибка")}
          control={(id) => <Checkbox id={id} aria-invalid />}
        />
        <Labelled text={disabled} control={(id) => <Checkbox id={id} defaultChecked disabled />} />
      </div>
      <RadioGroup
        defaultValue="high"
        aria-label={sample("Quality", "Качество")}
        className="mt-4 flex gap-6 text-[0.8125rem] [&_label]:flex [&_label]:items-center [&_label]:gap-2"
      >
        <Labelled
          text={sample("High", "Высокое")}
          control={(id) => <RadioGroupItem id={id} value="high" />}
        />
        <Labelled
          text={sample("Low", "Низкое")}
          control={(id) => <RadioGroupItem id={id} value="low" />}
        />
      </RadioGroup>
    </Section>
  );
}

/**
 * Takes a function and not a ready element, because the id is made in here and has to reach both
 * htmlFor and the control. The control must put that id on its element: a label with htmlFor goes
 * by the id, even for a control nested inside it.
 */
function Labelled({ text, control }: { text: string; control: (id: string) => React.ReactNode }) {
  // Unique per instance, so the two rows that both read "Invalid" still point at different
  // controls.
  const id = useId();
  return (
    <label htmlFor={id}>
      {control(id)}
      {text}
    </label>
  );
}

/**
 * Sliders and progress bars appear with a value and without one, to show both looks. One set of
 * toggle items is built and then placed in two groups, the first allowing one choice and the
 * second several.
 */
export function Ranges() {
  const sample = useSample();
  // Feeds the segmented control its own choice back; with a fixed value, a click could not move it
  // away from "top".
  const [layout, setLayout] = useState("top");
  const volume = sample("Volume", "Громкость");
  const repeats = [
    sample("Weekdays", "По будням"),
    sample("Weekly", "Еженедельно"),
    sample("Once", "Однажды"),
  ];
  // The value is the index and not the name, so the defaults of the groups hold whichever text
  // sample returns. Weekdays is "0", Weekly "1" and Once "2". The second group slices off the
  // first item but the values stay, so its default "1" selects Weekly, the first item it shows.
  const toggles = repeats.map((name, index) => (
    <ToggleGroupItem key={name} value={String(index)}>
      {name}
    </ToggleGroupItem>
  ));
  return (
    <Section title="Ranges and groups">
      <div className="grid gap-5">
        <SegmentedControl
          value={layout}
          onChange={setLayout}
          aria-label={sample("Folders", "Папки")}
          options={[
            { value: "top", label: sample("Top", "Сверху") },
            { value: "left", label: sample("Left", "Слева") },
          ]}
        />
        <Slider defaultValue={[64]} aria-label={volume} />
        <Slider aria-label={volume} />
        <Slider defaultValue={[30]} disabled aria-label={volume} />
        <Progress value={42} aria-label={volume} />
        <Progress aria-label={volume} />
        <Field>
          <FieldLabel>{sample("Repeats", "Повтор")}</FieldLabel>
          <ToggleGroup type="single" defaultValue="0">
            {toggles}
          </ToggleGroup>
        </Field>
        <ToggleGroup type="multiple" defaultValue={["1"]} variant="outline" size="sm" spacing={0}>
          {toggles.slice(1)}
        </ToggleGroup>
        <LanguageSwitch />
      </div>
    </Section>
  );
}

/**
 * The choices live in this component's state, so changing a row has no effect beyond this section
 * and a remount brings the defaults back. The last switch is held at false with an empty handler
 * and is disabled, which shows a locked row with its hint.
 */
export function Settings() {
  const sample = useSample();
  const [isArchiveShown, setArchiveShown] = useState(true);
  const [calls, setCalls] = useState("compact");
  return (
    <Section title="Setting rows">
      <div className="divide-y divide-border/60 rounded-2xl bg-tint-rest px-4 py-1">
        <SettingRow
          label={sample("Calls in the list", "Звонки в списке")}
          control={
            <SegmentedControl
              value={calls}
              onChange={setCalls}
              aria-label={sample("Calls in the list", "Звонки в списке")}
              options={[
                { value: "compact", label: sample("Compact", "Компактно") },
                { value: "expanded", label: sample("Expanded", "Развёрнуто") },
              ]}
            />
          }
        />
        <SwitchRow
          label={sample("Show archive", "Показывать архив")}
          checked={isArchiveShown}
          onCheckedChange={setArchiveShown}
        />
        <SwitchRow
          label={sample("Native window title bar", "Системный заголовок окна")}
          hint={sample(
            "Use the window manager's title bar instead of the built-in one.",
            "Использовать заголовок оконного менеджера вместо встроенного.",
          )}
          checked={false}
          onCheckedChange={() => {}}
          disabled
        />
      </div>
    </Section>
  );
}
