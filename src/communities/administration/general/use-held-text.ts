import { useState } from "react";

type Held = {
  readonly text: string;
  /** What stood there when the user came: whoever changed nothing saves nothing. */
  readonly begun: string;
};

/**
 * The text of a field that is saved when it is left. While it has the focus, and after a save that
 * failed, it keeps what the user typed; else it follows what is stored.
 */
export function useHeldText(stored: string) {
  const [held, setHeld] = useState<Held | null>(null);
  const text = held?.text ?? stored;
  const drop = () => setHeld(null);
  return {
    text,
    isChanged: held !== null && held.text !== held.begun,
    /** Also a save on its way must not take away what is typed from now on. */
    focus: () => setHeld({ text, begun: held?.begun ?? stored }),
    type: (typed: string) => setHeld({ text: typed, begun: held?.begun ?? stored }),
    drop,
    /** Lets go of the text once it is stored. */
    async keepUntil(saving: Promise<boolean>) {
      const sent = held;
      if (await saving) setHeld((current) => (current === sent ? null : current));
    },
  };
}
