/*
 * Draws the notice of a pinned message as a button that jumps to it, with a quote if a snippet can
 * be had. The translated sentence is built with placeholder characters, split at its marks and
 * only then filled with the name and the snippet. The parts are compared by their joined text, so
 * an equal result counts as unchanged.
 */
import { ulmera } from "@/client/current-client";
import { loadedMessage } from "@/client/world/timeline-window";
import { pinnedByTimeline } from "@/derived/messages/pinned";
import { translate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { previewSnippet } from "@/text/previews";
import { markedName, splitMarkedText } from "./marked-text";
import { NamedText, PillButton, TimeStamp } from "./pills";
import { type ServiceNoticeProps, someoneOr } from "./service-names";

type Props = Omit<ServiceNoticeProps, "item"> & {
  readonly row: ServiceNoticeProps["item"]["row"];
  readonly msgId: bigint;
};

// Filled in after the template was split: people may write any brackets.
const [actorMark, snippetMark] = ["\uE010", "\uE011"];

/** Somebody pinned a message: leads to it. */
export function PinnedNoticePill({ row, msgId, target, onJumpToMessage }: Props) {
  const { stores } = ulmera();
  const { timelineId } = target;
  const parts = useDerived(
    () => {
      const window = stores.windows.get(timelineId);
      const pinned = pinnedByTimeline.get(timelineId)?.messages;
      // The loaded window is asked first, then the timeline's pinned messages. When neither has
      // the message, the snippet is missing and the sentence without a quote is used.
      const message =
        (window && loadedMessage(window, msgId)) ?? pinned?.find((one) => one.msgId === msgId);
      // In one line, whatever the message has.
      const snippet = previewSnippet(message, stores.files)?.replace(/\s+/g, " ");
      const template = snippet
        ? translate("ulmera.middle.service.linkAction.pinMessageQuoted", {
            actor: actorMark,
            snippet: snippetMark,
          })
        : translate("ulmera.middle.service.linkAction.pinMessage", { actor: actorMark });
      // The replacements are functions because replace expands dollar patterns in a string: a
      // snippet with $& in it would bring the placeholder back.
      const fill = (text: string) =>
        text
          .replace(actorMark, () => markedName(someoneOr(row.senderId)))
          .replace(snippetMark, () => snippet ?? "");
      return splitMarkedText(template).map(fill);
    },
    [row, msgId, timelineId, stores],
    (a, b) => a.join("\n") === b.join("\n"),
  );
  const [before = "", marked = "", after = ""] = parts;
  return (
    <PillButton className="flex min-w-0" onClick={() => onJumpToMessage(msgId)}>
      <span className="truncate whitespace-pre">
        <NamedText text={before} />
        <u className="underline-offset-3">{marked}</u>
        {after}
      </span>
      <TimeStamp row={row} />
    </PillButton>
  );
}
