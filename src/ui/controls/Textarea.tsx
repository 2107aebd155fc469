import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { cn } from "@/ui/cn";
import { useFieldProps } from "./Field";
import { fieldStyles, fieldText } from "./styles";

const growsByItself = typeof CSS !== "undefined" && CSS.supports?.("field-sizing", "content");

function growWithContent(area: HTMLTextAreaElement) {
  area.style.height = "auto";
  area.style.height = `${area.scrollHeight}px`;
}

/** A text field of several lines that grows with its text. */
export function Textarea({ className, ref, onInput, ...props }: ComponentProps<"textarea">) {
  const area = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => area.current as HTMLTextAreaElement);
  useLayoutEffect(() => {
    if (!growsByItself && area.current) growWithContent(area.current);
  });
  return (
    <textarea
      data-slot="textarea"
      {...useFieldProps()}
      {...props}
      ref={area}
      onInput={(event) => {
        if (!growsByItself) growWithContent(event.currentTarget);
        onInput?.(event);
      }}
      className={cn(
        "field-sizing-content min-h-16 resize-none rounded-md px-2.5 py-1.5",
        fieldStyles,
        fieldText,
        className,
      )}
    />
  );
}
