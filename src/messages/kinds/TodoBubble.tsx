import type { Todo, TodoItem } from "@proto/ulmera/v1/domain/timeline_pb";
import { ListTodo, Plus } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { formattedText } from "@/text/formatted-text";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { toastError } from "@/ui/overlays/toast-error";
import { BubbleAction } from "./BubbleAction";
import { ChoiceMark } from "./ChoiceMark";
import { NewItemField } from "./NewItemField";

/** A to-do list in a message. */
export function TodoBubble({ row, target }: MessageContentProps) {
  const { todo, msgId, isOwn } = row;
  return todo && <OpenTodo {...{ todo, msgId, isOwn }} timelineId={target.timelineId} />;
}

type Props = { todo: Todo; timelineId: string; msgId: bigint; isOwn: boolean };

function OpenTodo({ todo, timelineId, msgId, isOwn }: Props) {
  const translate = useTranslate();
  const { title, items, othersCanAppend, othersCanComplete } = todo;
  const { isDone, isBusy, toggle } = useTicking(timelineId, msgId);
  // Who wrote the message may tick whatever the list allows others; `toggle` has a further rule
  // about items that others did.
  const canComplete = isOwn || othersCanComplete;
  return (
    // Nothing can be ticked before it is there.
    <div inert={msgId === 0n} className="flex w-74 max-w-full flex-col pt-0.5">
      <b className="flex gap-2 font-semibold">
        <ListTodo aria-hidden="true" className="my-0.5 size-4 shrink-0 text-primary-text" />
        <span className="wrap-anywhere min-w-0">{title?.text}</span>
      </b>
      {items.length > 0 && (
        <span className="mt-px mb-1.5 text-xs opacity-(--meta-opacity)">
          {translate("ulmera.middle.todo.message.completed", {
            done: items.filter(isDone).length,
            total: items.length,
          })}
        </span>
      )}
      {items.map((item) => (
        <ItemRow
          key={item.itemId}
          text={item.title?.text ?? ""}
          itemId={item.itemId}
          isDone={isDone(item)}
          disabled={isBusy || !canComplete}
          onClick={() => void toggle(item)}
        />
      ))}
      {(isOwn || othersCanAppend) && <AddItem timelineId={timelineId} msgId={msgId} />}
    </div>
  );
}

type ItemProps = {
  itemId: number;
  text: string;
  isDone: boolean;
  disabled: boolean;
  onClick: () => void;
};

const ItemRow = ({ itemId, text, isDone, disabled, onClick }: ItemProps) => (
  <button
    type="button"
    aria-pressed={isDone}
    data-todo-item={itemId}
    data-todo-done={isDone ? "1" : undefined}
    data-todo-text={text}
    disabled={disabled}
    onClick={onClick}
    className={cn(
      "touchable relative flex items-start gap-2 rounded-sm py-1.75 text-left",
      focusRing,
    )}
  >
    <ChoiceMark isOn={isDone} />
    <span
      className={cn("wrap-anywhere min-w-0", isDone && "line-through opacity-(--meta-opacity)")}
    >
      {text}
    </span>
  </button>
);

/** What is done, with a tick that is on its way. One that fails is gone again. */
function useTicking(timelineId: string, msgId: bigint) {
  const { stores, timeline } = ulmera();
  const selfId = useValue(stores.selfId);
  // There is one tick at a time for the whole list: while this is set, `isBusy` disables the rows
  // and `toggle` returns early.
  const [pending, setPending] = useState<{ itemId: number; done: boolean } | null>(null);
  // The pending tick decides for its own item, the completions for the others, where one by
  // anybody is enough. With `{ itemId: 3, done: true }` pending, item 3 counts as done before it
  // has any completion.
  const isDone = ({ itemId, completions }: TodoItem): boolean =>
    pending?.itemId === itemId ? pending.done : completions.length > 0;
  const toggle = async (item: TodoItem) => {
    const isMine = item.completions.some(({ userId }) => uuidToString(userId) === selfId);
    // What only others did stays done.
    if (pending || (isDone(item) && !isMine)) return;
    // An item done by the user and by somebody else gives false here. Once the request has ended
    // it still shows as done for as long as the other completion is in the row.
    const done = !isDone(item);
    setPending({ itemId: item.itemId, done });
    // The error is swallowed so that the next line runs either way; otherwise `pending` would stay
    // set and the list disabled.
    await timeline.setTodoCompletion(timelineId, msgId, item.itemId, done).catch(() => {});
    setPending(null);
  };
  return { isDone, isBusy: pending !== null, toggle };
}

/**
 * A text that couldn't be sent comes back into the field, unless the field was opened again
 * meanwhile: then the draft is "", which `??` keeps because it isn't null.
 */
function AddItem({ timelineId, msgId }: { timelineId: string; msgId: bigint }) {
  const translate = useTranslate();
  /** What stands in the field at first; null while there is none. */
  const [draft, setDraft] = useState<string | null>(null);
  const add = async (text: string) => {
    // Closes the field before the request starts, so nobody waits for the answer. An empty text
    // does no more than that.
    setDraft(null);
    if (!text) return;
    try {
      await ulmera().timeline.appendTodoItems(timelineId, msgId, [formattedText(text)]);
    } catch (error) {
      toastError("ulmera.middle.scheduled.failed", error);
      // Nobody writes it twice.
      setDraft((newer) => newer ?? text);
    }
  };
  // Compares with null because "" is a draft too: it stands for a field that is open and empty.
  if (draft !== null) return <NewItemField initialText={draft} onDone={(text) => void add(text)} />;
  return (
    <span className="flex py-1.75 text-sm">
      <BubbleAction onClick={() => setDraft("")}>
        <span className="flex items-center gap-2">
          <Plus aria-hidden="true" className="mx-0.5 size-4" />
          {translate("ulmera.middle.todo.message.addItem")}
        </span>
      </BubbleAction>
    </span>
  );
}
