import { type ComponentProps, useEffect, useRef, useState } from "react";
import { useUnsavedWork } from "@/lib/unsaved-work";

const texts = "textarea, input:not([type=search], [type=checkbox], [type=radio], [type=hidden])";

const hasText = (form: HTMLFormElement | null): boolean =>
  Array.from(form?.querySelectorAll<HTMLInputElement>(texts) ?? []).some(({ value }) => value);

/** A form under which the page isn't renewed while something that was typed stands in it. */
export function Form({ onInput, ...props }: ComponentProps<"form">) {
  const form = useRef<HTMLFormElement>(null);
  const [isTyped, setTyped] = useState(false);
  useUnsavedWork(isTyped);
  // One that stays after it was sent is emptied, and drawn anew.
  useEffect(() => {
    if (isTyped && !hasText(form.current)) setTyped(false);
  });
  return (
    <form
      {...props}
      ref={form}
      onInput={(event) => {
        onInput?.(event);
        setTyped(hasText(form.current));
      }}
    />
  );
}
