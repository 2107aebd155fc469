/*
 * Turns what is typed into a card for the place it leads to. The text goes through useLinkPreview,
 * and FoundCard picks the card by the kind of the preview. Cards for a person, a chat or an
 * invitation get `onDone` to call themselves. A call is joined from here through the
 * joinCallByLink request, and `onDone` follows once that reports success.
 */
import { useEffect, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { joinCallByLink } from "@/shell/requests/calls";
import { useTaken } from "@/shell/requests/request";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import { Spinner } from "@/ui/controls/Spinner";
import { focusFirstField } from "@/ui/focus-first-field";
import { toastError } from "@/ui/overlays/toast-error";
import { ChatPreviewCard } from "@/widgets/chat-preview/ChatPreviewCard";
import { CallLinkCard, ChatLinkCard, PersonLinkCard } from "./link-cards";
import { type LinkPreview, useLinkPreview } from "./link-preview";

/** Takes a link or an address, and shows where it leads. `onDone`: the user has gone there. */
export function JoinByLinkScreen({ onDone }: { onDone: () => void }) {
  const translate = useTranslate();
  const [text, setText] = useState("");
  // Null shows nothing below the field, so text that is no link yet isn't called wrong. "Invalid"
  // needs a finished lookup without a preview.
  const finding = useLinkPreview(text);
  const content = useRef<HTMLDivElement>(null);
  // It may come after the screen around it, which then had no field to begin in.
  useEffect(() => focusFirstField(content.current), []);
  return (
    <div ref={content} className="flex flex-col gap-4">
      <Field>
        <FieldLabel>{translate("ulmera.left.joinLink.linkLabel")}</FieldLabel>
        <Input
          value={text}
          onChange={({ target }) => setText(target.value)}
          placeholder={translate("ulmera.left.joinLink.linkPlaceholder")}
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          className="h-9 max-sm:h-11"
        />
      </Field>
      <div aria-live="polite">
        {finding?.isLoading && (
          <p className="flex items-center gap-2.5 text-muted-foreground">
            <Spinner />
            {translate("ulmera.left.joinLink.loading")}
          </p>
        )}
        {finding && !finding.isLoading && !finding.preview && (
          <p className="text-destructive-text">{translate("ulmera.left.joinLink.invalid")}</p>
        )}
        {finding?.preview && <FoundCard preview={finding.preview} onDone={onDone} />}
      </div>
    </div>
  );
}

type FoundProps = { preview: LinkPreview; onDone: () => void };

function FoundCard({ preview, onDone }: FoundProps) {
  // Empty while nobody takes the request; the call card then gets no `onJoin` and shows no button.
  // It stands before the switch because hooks must run in the same order whatever the kind.
  const joinCall = useTaken(joinCallByLink);
  const [isJoining, setJoining] = useState(false);
  switch (preview.kind) {
    case "person":
      return <PersonLinkCard {...preview} onDone={onDone} />;
    case "chat":
      return <ChatLinkCard {...preview} onDone={onDone} />;
    case "invite":
      return <ChatPreviewCard {...preview} onDone={onDone} />;
    case "call": {
      // Called by whoever took the request. No argument means success; with an error the card
      // stays, free for another try.
      const done = (error?: unknown) => {
        setJoining(false);
        if (error === undefined) onDone();
        else toastError("ulmera.left.joinLink.joinFailed", error);
      };
      const join = () => {
        // Must come before the request: `done` may be called within it, and setting this
        // afterwards would leave the button busy for good.
        setJoining(true);
        joinCall?.({ secret: preview.secret, done });
      };
      return <CallLinkCard {...preview} isBusy={isJoining} onJoin={joinCall ? join : undefined} />;
    }
  }
}
