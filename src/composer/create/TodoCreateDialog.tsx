/*
 * Collects a title, items and two rights for a to-do list and hands them on once they are
 * complete. The form's state lives in `useListDraft`, which also checks it, keeps it when it is
 * set aside and supplies the props of the switches. Submitting runs `draft.finish`; only a
 * complete draft reaches `create`, which passes it to the owner and then asks for the dialog to be
 * closed.
 */
import { ListChecks } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { Input } from "@/ui/controls/Input";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { CountedField } from "./CountedField";
import { CreateDialog, CreateForm, Switches } from "./CreateDialog";
import { DraftRows } from "./DraftRows";
import { TODO_LIMITS } from "./list-draft";
import { useListDraft } from "./use-list-draft";

/**
 * Title and items arrive trimmed and no item is blank, because they come from `contentOf`.
 */
export type TodoDraftResult = {
  title: string;
  items: readonly string[];
  othersCanAppend: boolean;
  othersCanComplete: boolean;
};

export type TodoCreateDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onCreate: (todo: TodoDraftResult) => void;
  /** What it is written for. */
  place: string;
};

/**
 * `place` is taken out for the form; what remains in `props` is the open state and its handler,
 * which the dialog needs.
 */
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
  // The name contains the place, so each place keeps a draft of its own. The two choices given
  // here are only a start: those of a draft that was set aside win over them.
  const draft = useListDraft(TODO_LIMITS, `todo:${place}`, {
    othersCanAppend: false,
    othersCanComplete: true,
  });
  // With the title " Trip " and the rows "Tent" and "", this hands on "Trip" and one item, "Tent".
  // Without a title or any filled row `finish` gives null and marks both parts as left, so the
  // errors appear and the dialog stays open.
  const finish = () => {
    const content = draft.finish();
    if (content) onCreate({ title: content.title, items: content.rows, ...content.choices });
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
          {...draft.switchOf("othersCanAppend")}
        />
        <SwitchRow
          label={translate("ulmera.middle.todo.create.othersCanComplete")}
          hint={translate("ulmera.middle.todo.create.othersCanCompleteHint")}
          {...draft.switchOf("othersCanComplete")}
        />
      </Switches>
    </CreateForm>
  );
}
