import { ListChecks } from "lucide-react";
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { useSetAside, valuesSetAside } from "@/shell/set-aside";
import { Input } from "@/ui/controls/Input";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { CountedField } from "./CountedField";
import { CreateDialog, CreateForm, Switches } from "./CreateDialog";
import { DraftRows } from "./DraftRows";
import { TODO_LIMITS } from "./list-draft";
import { type ListTexts, useListDraft } from "./use-list-draft";

export type TodoDraftResult = {
  title: string;
  items: readonly string[];
  othersCanAppend: boolean;
  othersCanComplete: boolean;
};

type TodoDraft = ListTexts & Pick<TodoDraftResult, "othersCanAppend" | "othersCanComplete">;

export type TodoCreateDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onCreate: (todo: TodoDraftResult) => void;
  /** What it is written for. */
  place: string;
};

export function TodoCreateDialog({ onCreate, place, ...props }: TodoCreateDialogProps) {
  const translate = useTranslate();
  const create = (todo: TodoDraftResult) => {
    onCreate(todo);
    props.onOpenChange(false);
  };
  return (
    <CreateDialog
      {...props}
      icon={<ListChecks />}
      title={translate("ulmera.middle.todo.create.title")}
    >
      <TodoForm onCreate={create} place={place} />
    </CreateDialog>
  );
}

function TodoForm({ onCreate, place }: Pick<TodoCreateDialogProps, "onCreate" | "place">) {
  const translate = useTranslate();
  const name = `todo:${place}`;
  const [before] = useState(() => valuesSetAside<TodoDraft>(name));
  const draft = useListDraft(TODO_LIMITS, before);
  const [othersCanAppend, setOthersCanAppend] = useState(before.othersCanAppend ?? false);
  const [othersCanComplete, setOthersCanComplete] = useState(before.othersCanComplete ?? true);
  useSetAside(name, () => {
    const texts = draft.texts();
    return texts && { ...texts, othersCanAppend, othersCanComplete };
  });
  const finish = () => {
    const content = draft.finish();
    if (!content) return;
    onCreate({ title: content.title, items: content.rows, othersCanAppend, othersCanComplete });
  };
  return (
    <CreateForm onSubmit={finish}>
      <CountedField
        label={translate("ulmera.middle.todo.create.titleLabel")}
        counter={`${draft.title.length}/${TODO_LIMITS.title}`}
        error={draft.isTitleMissing && translate("ulmera.middle.todo.create.titleRequired")}
      >
        <Input
          value={draft.title}
          maxLength={TODO_LIMITS.title}
          placeholder={translate("ulmera.middle.todo.create.titlePlaceholder")}
          onChange={(event) => draft.setTitle(event.target.value)}
          onBlur={() => draft.leave("title")}
          className="h-9"
        />
      </CountedField>
      <CountedField
        label={translate("ulmera.middle.todo.create.items")}
        error={draft.areRowsMissing && translate("ulmera.middle.todo.create.itemsRequired")}
      >
        <DraftRows
          draft={draft}
          mark={<span className="mx-1 size-1.5 shrink-0 rounded-full bg-muted-foreground" />}
          placeholder={(number) =>
            translate("ulmera.middle.todo.create.itemPlaceholder", { number })
          }
          addLabel={translate("ulmera.middle.todo.create.addItem")}
        />
      </CountedField>
      <Switches>
        <SwitchRow
          label={translate("ulmera.middle.todo.create.othersCanAppend")}
          hint={translate("ulmera.middle.todo.create.othersCanAppendHint")}
          checked={othersCanAppend}
          onCheckedChange={setOthersCanAppend}
        />
        <SwitchRow
          label={translate("ulmera.middle.todo.create.othersCanComplete")}
          hint={translate("ulmera.middle.todo.create.othersCanCompleteHint")}
          checked={othersCanComplete}
          onCheckedChange={setOthersCanComplete}
        />
      </Switches>
    </CreateForm>
  );
}
