/*
 * Asks for a new poll in a dialog and hands the finished one to the caller. PollForm holds the
 * draft and checks it on submit; a complete poll goes up through PollCreateDialog, which passes it
 * on and then closes. The draft is kept under a key made from the place. While something is
 * missing nothing goes up, the dialog stays open and the fields show what the draft reports.
 */
import { ChartNoAxesColumn, GripVertical } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { SwitchRow } from "@/ui/controls/SettingRow";
import { Textarea } from "@/ui/controls/Textarea";
import { CountedField } from "./CountedField";
import { CreateDialog, CreateForm, Switches } from "./CreateDialog";
import { DraftRows } from "./DraftRows";
import { POLL_LIMITS } from "./list-draft";
import { useListDraft } from "./use-list-draft";

/**
 * The draft speaks of a title and rows, as its hook isn't bound to polls; this is the same content
 * in the words of a poll.
 */
export type PollDraftResult = {
  question: string;
  options: readonly string[];
  anonymous: boolean;
  multiple: boolean;
};

export type PollCreateDialogProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Called once the draft is complete, just before the dialog asks to be closed. Its result isn't
   * waited for.
   */
  onCreate: (poll: PollDraftResult) => void;
  /** What it is written for. */
  place: string;
};

/**
 * What remains in props is open and onOpenChange, which go on to the frame unchanged.
 */
export function PollCreateDialog({ onCreate, place, ...props }: PollCreateDialogProps) {
  const translate = useTranslate();
  const create = (poll: PollDraftResult) => {
    onCreate(poll);
    // Closing through the caller's own handler keeps open in its hands; the dialog has no state of
    // its own for it.
    props.onOpenChange(false);
  };
  return (
    <CreateDialog
      {...props}
      icon={<ChartNoAxesColumn />}
      title={translate("ulmera.middle.poll.create.title")}
    >
      <PollForm onCreate={create} place={place} />
    </CreateDialog>
  );
}

/**
 * A component apart from the dialog, so that the draft hook runs with the content of the dialog
 * and not with its frame.
 */
function PollForm({ onCreate, place }: Pick<PollCreateDialogProps, "onCreate" | "place">) {
  const translate = useTranslate();
  // The prefix keeps a poll apart from other drafts for the same place: a place "a" gives the key
  // "poll:a". The last argument names the switches and how they start, and switchOf below takes
  // the same names.
  const draft = useListDraft(POLL_LIMITS, `poll:${place}`, { anonymous: true, multiple: false });
  const finish = () => {
    // Gives nothing while the draft is incomplete, and the form then simply stays.
    const content = draft.finish();
    // The choices carry anonymous and multiple under the names that the result needs, so a switch
    // added to the draft has to be added to PollDraftResult as well.
    if (content) onCreate({ question: content.title, options: content.rows, ...content.choices });
  };
  // The counter and the maxLength of the question both count UTF-16 units, so they agree on when
  // it is full; most emoji take two or more. The options count down what is left instead.
  return (
    <CreateForm onSubmit={finish}>
      <CountedField
        label={translate("ulmera.middle.poll.create.question")}
        counter={`${draft.title.length}/${POLL_LIMITS.title}`}
        error={draft.isTitleMissing && translate("ulmera.middle.poll.create.questionRequired")}
      >
        <Textarea
          rows={1}
          value={draft.title}
          maxLength={POLL_LIMITS.title}
          placeholder={translate("ulmera.middle.poll.create.questionPlaceholder")}
          onChange={(event) => draft.setTitle(event.target.value)}
          onBlur={() => draft.leave("title")}
          className="min-h-8 in-data-sheet:min-h-11 in-data-sheet:py-2.5"
        />
      </CountedField>
      <CountedField
        label={translate("ulmera.middle.poll.create.options")}
        error={draft.areRowsMissing && translate("ulmera.middle.poll.create.optionsRequired")}
      >
        <DraftRows
          draft={draft}
          mark={
            <GripVertical aria-hidden="true" className="size-4 shrink-0 text-muted-foreground" />
          }
          placeholder={(number) =>
            translate("ulmera.middle.poll.create.optionPlaceholder", { number })
          }
          addLabel={translate("ulmera.middle.poll.create.addOption")}
          countsDown
        />
      </CountedField>
      <Switches>
        <SwitchRow
          label={translate("ulmera.middle.poll.create.anonymous")}
          hint={translate("ulmera.middle.poll.create.anonymousHint")}
          {...draft.switchOf("anonymous")}
        />
        <SwitchRow
          label={translate("ulmera.middle.poll.create.multiple")}
          hint={translate("ulmera.middle.poll.create.multipleHint")}
          {...draft.switchOf("multiple")}
        />
      </Switches>
    </CreateForm>
  );
}
