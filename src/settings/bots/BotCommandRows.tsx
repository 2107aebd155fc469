/*
 * Renders the editable list of a bot's slash commands: a name, a description and a remove button
 * per row, with an add button below. The parent owns the rows; each edit builds a new array and
 * passes it to onChange, without altering the old one. Names aren't checked here beyond a length
 * limit.
 */
import { Plus, X } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { Input } from "@/ui/controls/Input";
import type { CommandText } from "./bot-commands";

const texts = "ulmera.settings.bots.edit";

/** The id only tells rows apart while they are edited. */
export type CommandRow = CommandText & { readonly id: number };

type Props = {
  rows: readonly CommandRow[];
  onChange: (rows: readonly CommandRow[]) => void;
};

/** What people can ask a bot with a slash. */
export function BotCommandRows({ rows, onChange }: Props) {
  const translate = useTranslate();
  // Merges the given fields into the row with this id and leaves the other rows as the same
  // objects.
  const change = (id: number, fields: Partial<CommandText>) =>
    onChange(rows.map((row) => (row.id === id ? { ...row, ...fields } : row)));
  const add = () => {
    // One above the highest id in use: ids 0 and 2 give 3, and an empty list gives 0 thanks to the
    // -1. Counting the rows instead would give 2 in the first case, a duplicate key.
    const id = Math.max(-1, ...rows.map((row) => row.id)) + 1;
    onChange([...rows, { id, name: "", description: "" }]);
  };
  // Rows are keyed by id and not by position, so removing one from the middle doesn't hand its
  // inputs, and the focus in them, to the next row.
  return (
    <section className="flex flex-col items-start gap-2">
      <h4 className="font-semibold text-sm">{translate(`${texts}.commands`)}</h4>
      {rows.map(({ id, name, description }) => (
        <div key={id} className="flex w-full items-center gap-1.5">
          <span aria-hidden="true" className="text-muted-foreground">
            /
          </span>
          <Input
            value={name}
            maxLength={32}
            autoCapitalize="none"
            spellCheck={false}
            aria-label={translate(`${texts}.commandName`)}
            placeholder={translate(`${texts}.commandName`)}
            onChange={({ target }) => change(id, { name: target.value })}
            className="w-28"
          />
          <Input
            value={description}
            maxLength={256}
            aria-label={translate(`${texts}.commandDescription`)}
            placeholder={translate(`${texts}.commandDescription`)}
            onChange={({ target }) => change(id, { description: target.value })}
            className="flex-1"
          />
          <IconButton
            size="sm"
            icon={<X />}
            title={translate(`${texts}.removeCommand`)}
            onClick={() => onChange(rows.filter((row) => row.id !== id))}
          />
        </div>
      ))}
      <Button variant="ghost" size="sm" onClick={add} className="-ml-2">
        <Plus />
        {translate(`${texts}.addCommand`)}
      </Button>
    </section>
  );
}
