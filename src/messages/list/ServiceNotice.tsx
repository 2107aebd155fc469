/*
 * Turns a service item into a sentence and picks the pill that carries it. The sentence is derived
 * first; then the kind of action decides whether the pill leads to a pinned message, may lead to
 * what was written in a call, or is plain.
 */
import { ulmera } from "@/client/current-client";
import { useDerived } from "@/lib/store/hooks";
import { shownChat } from "@/shell/navigation/peeks";
import { groupCallSummary, serviceMessageText } from "@/text/service-texts";
import { CallSessionPill } from "./CallSessionPill";
import { markedName } from "./marked-text";
import { PinnedNoticePill } from "./PinnedNoticePill";
import { NamedText, ServicePill } from "./pills";
import { type ServiceNoticeProps, someoneOr } from "./service-names";

/** What happened in the chat, in a sentence. */
export function ServiceNotice({ item, target, onJumpToMessage }: ServiceNoticeProps) {
  const { stores } = ulmera();
  const { row, callStart } = item;
  const text = useDerived(() => {
    const userName = (userId: string) => markedName(someoneOr(userId));
    if (callStart) return groupCallSummary(row.message, callStart.message, { userName });
    const context = { userName, selfId: stores.selfId.get() };
    const chatKind = shownChat(target.chatId)?.kind;
    return serviceMessageText(row.message, context, chatKind) ?? "";
  }, [row, callStart, target.chatId, stores]);
  // This comes before the choice of a pill, so an empty sentence also hides a pin notice, which
  // builds its own text.
  if (!text) return null;
  const action = row.message.action?.kind;
  // Without a positive id there is nothing to jump to, and the pin gets the plain pill below.
  if (action?.case === "messagePinned" && action.value.msgId > 0n) {
    return <PinnedNoticePill {...{ row, target, onJumpToMessage }} msgId={action.value.msgId} />;
  }
  const isCall = action?.case === "callStarted" || action?.case === "callEnded";
  const sentence = <NamedText text={text} />;
  if (!isCall) return <ServicePill row={row}>{sentence}</ServicePill>;
  return (
    <CallSessionPill row={row} target={target}>
      {sentence}
    </CallSessionPill>
  );
}
