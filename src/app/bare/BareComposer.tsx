/*
 * Renders a one-line message form whose text is kept as a draft in the client's stores. A change
 * goes both to local state and to the timeline's draft; submitting sends the text and clears that
 * draft. The local text wins until the field loses focus, after which the stored draft is shown
 * again.
 */
import { create } from "@bufbuild/protobuf";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { SendHorizontal } from "lucide-react";
import { type FormEvent, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import type { ComposerProps } from "@/shell/slots/composer";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { fieldText } from "@/ui/controls/styles";

/** A line to write in, until the real composer is there. */
export function BareComposer({ target: { timelineId, threadRootMsgId } }: ComposerProps) {
  const translate = useTranslate();
  const { stores, timeline } = ulmera();
  const draft = useRow(stores.drafts, timelineId)?.text?.text ?? "";
  // In a second tab a draft comes back a moment after it is written: keys pressed meanwhile count too.
  const [typed, setTyped] = useState<string | null>(null);
  // Only null falls through to the draft. The empty string that send sets still counts as typed,
  // so the field goes blank at once, even while the old draft is still in the store.
  const text = typed ?? draft;
  const write = (written: string) => {
    setTyped(written);
    void timeline.setDraft(timelineId, create(FormattedTextSchema, { text: written }));
  };
  const send = (event: FormEvent) => {
    event.preventDefault();
    // Blanks alone are not sent, but other text goes out untrimmed: " hi " keeps its spaces.
    if (!text.trim()) return;
    setTyped("");
    // Here text is still the value of the current render, so the setTyped("") before it doesn't
    // empty the message.
    void timeline.send({
      target: { timelineId },
      text: create(FormattedTextSchema, { text }),
      threadRootMsgId,
    });
    void timeline.clearDraft(timelineId);
  };
  return (
    <form onSubmit={send} className="floating-island flex items-center gap-2 rounded-2xl p-2 pl-4">
      <input
        aria-label={translate("ulmera.middle.composer.placeholder")}
        placeholder={translate("ulmera.middle.composer.placeholder")}
        value={text}
        onChange={(event) => write(event.target.value)}
        onBlur={() => setTyped(null)}
        className={cn("min-w-0 flex-1 bg-transparent focus-visible:shadow-none", fieldText)}
      />
      <IconButton
        type="submit"
        icon={<SendHorizontal />}
        aria-label={translate("ulmera.middle.composer.send")}
      />
    </form>
  );
}
