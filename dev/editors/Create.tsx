/*
 * Opens one of three dialogs from a row of buttons and prints what it hands back. One state value
 * names the open dialog, so at most one is open at a time. A second holds the last result as text,
 * whichever dialog it came from.
 */
import { useState } from "react";
import { PollDialogGate, SchedulePickerGate, TodoDialogGate } from "@/composer/create/entry";
import { Button } from "@/ui/controls/Button";
import { Row, Section } from "../kit/Section";

const dialogs = ["Poll", "Checklist", "Schedule"] as const;

/** What is asked before a poll, a list or a message for later is sent. */
export function Create() {
  const [shown, setShown] = useState<(typeof dialogs)[number] | null>(null);
  const [result, setResult] = useState("");
  // Spread into a gate, this ties it to the shared name: of("Poll") is open while shown is "Poll",
  // and closing it sets shown to null.
  const of = (name: (typeof dialogs)[number]) => ({
    open: shown === name,
    onOpenChange: (open: boolean) => setShown(open ? name : null),
    onCreate: (created: object) => setResult(JSON.stringify(created)),
  });
  return (
    <Section title="Create">
      <Row>
        {dialogs.map((name) => (
          <Button key={name} variant="outline" onClick={() => setShown(name)}>
            {name}
          </Button>
        ))}
      </Row>
      <output className="break-all text-sm">{result}</output>
      <PollDialogGate {...of("Poll")} place="" />
      <TodoDialogGate {...of("Checklist")} place="" />
      <SchedulePickerGate
        {...of("Schedule")}
        onPick={(time) => setResult(new Date(time).toISOString())}
      />
    </Section>
  );
}
