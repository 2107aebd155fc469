import { type KeyboardEvent, useEffect, useEffectEvent, useState } from "react";

type Held = {
  readonly text: string;
  /** What stood there when the user came: whoever changed nothing saves nothing. */
  readonly begun: string;
  readonly isFocused: boolean;
};

/**
 * The text of a field that is saved when it is left. While it has the focus, and after a save that
 * failed, it keeps what the user typed; else it follows what is stored.
 */
export function useHeldText(stored: string) {
  const [held, setHeld] = useState<Held | null>(null);
  const text = held?.text ?? stored;
  const begun = held?.begun ?? stored;
  const drop = () => setHeld(null);
  return {
    text,
    isChanged: text !== begun,
    isFocused: held?.isFocused ?? false,
    /** Also a save on its way must not take away what is typed from now on. */
    focus: () => setHeld({ text, begun, isFocused: true }),
    type: (typed: string) => setHeld({ text: typed, begun, isFocused: true }),
    drop,
    /** Lets go of the text once it is stored. */
    async keepUntil(saving: Promise<boolean>) {
      const sent: Held = { text, begun, isFocused: false };
      setHeld(sent);
      if (await saving) setHeld((current) => (current === sent ? null : current));
    },
  };
}

/**
 * What a field of the page needs, given how its text is saved: `save` gives nothing for a text that
 * isn't worth it. Whoever closes the page in the middle of a word has left the field as well.
 */
export function useSavedField(
  stored: string,
  save: (typed: string) => Promise<boolean> | undefined,
) {
  const field = useHeldText(stored);
  const leave = () => {
    const saving = field.isChanged ? save(field.text.trim()) : undefined;
    if (saving) void field.keepUntil(saving);
    else field.drop();
  };
  const close = useEffectEvent(() => {
    if (field.isFocused) leave();
  });
  useEffect(() => () => close(), []);
  return {
    value: field.text,
    onFocus: field.focus,
    onChange: ({ target }: { target: { value: string } }) => field.type(target.value),
    onBlur: leave,
  };
}

/** In a single line, Enter is the end. */
export function leaveAtEnter(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === "Enter" && !event.nativeEvent.isComposing) event.currentTarget.blur();
}
