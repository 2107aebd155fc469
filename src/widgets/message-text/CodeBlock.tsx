/*
 * Draws code as plain text first and swaps in highlighted markup once it is there. The component
 * asks the hook for markup at each drawing; null means that the bare text is shown. The hook looks
 * in what was found earlier before its own asynchronous search has ended, so the words can be read
 * and copied at any moment.
 */
import "./message-code.css";
import { Check, Copy } from "lucide-react";
import { type MouseEvent, useEffect, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { IconButton } from "@/ui/controls/IconButton";
import { useCopied } from "@/ui/use-copied";
import { highlightedCode, knownHighlight } from "./highlight";

/** Code in a frame of its own, with its language and a button that copies it. */
export function CodeBlock({ text, language }: { text: string; language: string }) {
  const translate = useTranslate();
  const { isCopied, copy } = useCopied();
  const markup = useHighlight(text, language);
  const copyCode = (event: MouseEvent) => {
    // The press stays with the button; otherwise handlers around the block would take it as a
    // press on them.
    event.stopPropagation();
    void copy(text);
  };
  return (
    <span className="my-1 block overflow-hidden rounded-md bg-foreground/6">
      <span className="flex h-7 select-none items-center justify-between pr-1 pl-2.5 font-mono text-2xs text-muted-foreground">
        {language}
        <IconButton
          size="xs"
          shape="lg"
          icon={isCopied ? <Check /> : <Copy />}
          aria-label={translate("ulmera.middle.bubble.context.copyText")}
          onClick={copyCode}
          className="ml-auto"
        />
      </span>
      <code
        className="message-code block whitespace-pre-wrap px-2.5 pb-2 font-mono text-[0.92em] wrap-anywhere"
        {...(markup === null
          ? { children: text }
          : // The highlighter's own markup: it has escaped what people wrote.
            { dangerouslySetInnerHTML: { __html: markup } })}
      />
    </span>
  );
}

function useHighlight(text: string, language: string): string | null {
  const [found, setFound] = useState<{ of: string; markup: string | null } | null>(null);
  // Made the same way as the key in the highlighter's store: "ts" and "a" give "ts", a line break
  // and "a".
  const of = `${language}\n${text}`;
  useEffect(() => {
    // Each run of the effect has its own flag, so an answer that comes after the text changed, or
    // after the block went away, is dropped.
    let isWanted = true;
    void highlightedCode(text, language).then((markup) => {
      if (isWanted) setFound({ of: `${language}\n${text}`, markup });
    });
    return () => {
      isWanted = false;
    };
  }, [text, language]);
  // Right after a change the state still holds the markup of the former words. The comparison
  // keeps that from being drawn over the new ones, and the store of earlier finds answers until
  // the effect has.
  return found?.of === of ? found.markup : knownHighlight(text, language);
}
