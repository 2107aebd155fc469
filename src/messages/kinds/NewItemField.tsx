import { useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Input } from "@/ui/controls/Input";
import { useEscape } from "@/ui/history/escape";

type Props = {
  initialText: string;
  /** Called once, with an empty text when there is nothing to add. */
  onDone: (text: string) => void;
};

/** Takes a new item of a list. Enter ends it, and so does whatever else gets the focus. */
export function NewItemField({ initialText, onDone }: Props) {
  const translate = useTranslate();
  const [text, setText] = useState(initialText);
  // Closing the field takes its focus, which would add the item again.
  const isOver = useRef(false);
  const finish = (result: string) => {
    if (isOver.current) return;
    isOver.current = true;
    onDone(result.trim());
  };
  useEscape("field", true, () => finish(""));
  const label = translate("ulmera.middle.todo.message.newItemPlaceholder");
  return (
    <Input
      autoFocus={!initialText}
      aria-label={label}
      placeholder={label}
      enterKeyHint="done"
      value={text}
      onChange={({ target }) => setText(target.value)}
      onBlur={() => finish(text)}
      onKeyDown={(event) => {
        if (event.key === "Enter" && !event.nativeEvent.isComposing) finish(text);
      }}
      className="my-1"
    />
  );
}
