import {
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useRef,
  useState,
} from "react";
import { useTranslate } from "@/i18n/i18n";
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";

const shownMs = 5000;

/** Words that are only read by whoever presses them, for a moment. */
export function Spoiler({ children }: { children: ReactNode }) {
  const hidden = useTranslate()("ulmera.middle.list.hiddenText");
  const [isShown, setShown] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const reveal = (event: SyntheticEvent) => {
    // The next press belongs to what is under the finger, such as a link.
    if (!isShown) {
      event.stopPropagation();
      event.preventDefault();
    }
    setShown(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setShown(false), shownMs);
  };
  const pressKey = (event: KeyboardEvent) => {
    if (event.key === "Enter" || event.key === " ") reveal(event);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a real button can't be broken into lines
    <span
      role="button"
      tabIndex={0}
      aria-expanded={isShown}
      // Read aloud, the words would be out.
      aria-label={isShown ? undefined : hidden}
      onClickCapture={reveal}
      onKeyDown={pressKey}
      className={cn(
        "rounded-sm box-decoration-clone transition-[background-color] duration-200",
        focusRing,
        !isShown && "cursor-pointer select-none bg-current/20",
      )}
    >
      <span
        aria-hidden={!isShown}
        className={cn(
          "transition-[filter,opacity] duration-200",
          !isShown && "opacity-75 blur-[3px]",
        )}
      >
        {children}
      </span>
    </span>
  );
}
