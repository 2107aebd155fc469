/*
 * Shows one chat as a list of plain bubbles with a composer below it. On mount the timeline is
 * opened, and its messages arrive through the windows store; the newest is then marked as read.
 * Messages waiting to be sent come from a store of their own and are drawn after the sent ones. A
 * jump request from elsewhere loads the history around a message and scrolls to it. The composer
 * keeps its text as the timeline's draft until it is sent.
 */
import { create } from "@bufbuild/protobuf";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema, type Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { SendHorizontal } from "lucide-react";
import { type FormEvent, useEffect, useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { consumeJump, jumpRequest } from "@/shell/navigation/jump-request";
import { messageTimeLabel } from "@/text/dates";
import { displayName } from "@/text/names";
import { messagePreview } from "@/text/previews";
import { cn } from "@/ui/cn";
import { IconButton } from "@/ui/controls/IconButton";
import { fieldText } from "@/ui/controls/styles";

/** The messages of a chat as plain text, and a line to write one. */
export function BareMessages({ chat }: { chat: Chat }) {
  const { stores, timeline } = ulmera();
  const timelineId = uuidToString(chat.timelineId) ?? "";
  const messages = useRow(stores.windows, timelineId)?.messages ?? [];
  const list = useRef<HTMLDivElement>(null);
  // What waits to be sent stands in the list too.
  useDerived(() => stores.pendingMessages.byId(), [stores]);
  useEffect(() => {
    // Without a line there is what was seen last.
    timeline.open(timelineId).catch(() => {});
  }, [timeline, timelineId]);
  // The window runs from oldest to newest, which toReversed below relies on as well. An empty one
  // gives undefined, and nothing is marked.
  const newest = messages.at(-1)?.msgId;
  // The effect hangs on the newest id and not on the array, so a render that brings no newer
  // message doesn't mark again. A page without focus doesn't count as read.
  useEffect(() => {
    if (newest !== undefined && document.hasFocus()) void timeline.markRead(timelineId, newest);
  }, [timeline, timelineId, newest]);
  useJumps(timelineId, list);
  // In a reversed column the first child stands at the bottom, so the children go from newest to
  // oldest. With messages 1, 2, 3 and a waiting one p, the order in the document is p, 3, 2, 1,
  // and the screen reads 1, 2, 3, p from the top.
  return (
    <>
      {/* Turned around, so that it begins and stays at the newest message. */}
      <div
        ref={list}
        className="flex min-h-0 flex-1 flex-col-reverse gap-2 overflow-y-auto px-4 pt-2 pb-3"
      >
        {stores.pendingByTimeline(timelineId).map(({ randomId, request }) => (
          <p key={randomId} className="self-end rounded-bubble bg-tint-pressed px-3 py-1.5">
            {request.text?.text}
          </p>
        ))}
        {messages.toReversed().map((message) => (
          <Bubble key={String(message.msgId)} message={message} />
        ))}
      </div>
      <Composer key={timelineId} timelineId={timelineId} />
    </>
  );
}

/** Brings messages into view that others ask for. */
function useJumps(timelineId: string, list: React.RefObject<HTMLElement | null>) {
  const request = useValue(jumpRequest);
  const { timeline } = ulmera();
  useEffect(() => {
    // A request without a timelineId is meant for whichever chat is open. One that names another
    // timeline is left unconsumed here, so that the view of that timeline can still answer it.
    if (!request || (request.timelineId ?? timelineId) !== timelineId) return;
    const { msgId, nonce } = request;
    // The request is consumed even if no bubble is found; otherwise a message that isn't in the
    // list would leave it standing. The nonce tells consumeJump which request is done.
    const show = () => {
      const bubble = list.current?.querySelector(`[data-msg-id="${msgId}"]`);
      bubble?.scrollIntoView({ block: "center" });
      consumeJump(nonce);
    };
    const around = { direction: "around", anchorMsgId: msgId } as const;
    // After loading, a frame passes first, so that React can put the new bubbles into the document
    // before one is looked up. If loading fails, show runs directly: the message may be in the
    // list already, and the request has to be consumed either way.
    timeline.loadHistory(timelineId, around).then(() => requestAnimationFrame(show), show);
  }, [request, timeline, timelineId, list]);
}

function Bubble({ message }: { message: Message }) {
  const { stores } = ulmera();
  const senderId = uuidToString(message.senderUserId);
  const sender = useRow(stores.users, senderId);
  const isOwn = senderId === stores.selfId.get();
  // The data-msg-id attribute holds the same text that useJumps puts into its selector, so id 42
  // is found as "42". Change both together.
  return (
    <div
      data-msg-id={String(message.msgId)}
      className={cn(
        "max-w-[min(85%,36rem)] rounded-bubble px-3 py-1.5 max-sm:text-base",
        isOwn
          ? "self-end bg-bubble-own text-bubble-own-foreground"
          : "self-start bg-bubble-other text-bubble-other-foreground",
      )}
    >
      {!isOwn && <b className="block font-semibold text-sm">{displayName(sender)}</b>}
      <span className="whitespace-pre-wrap break-words">
        {messagePreview(message, stores.files)}
      </span>{" "}
      <time className="float-right mt-1.5 ml-3 text-2xs opacity-70">
        {messageTimeLabel(message)}
      </time>
    </div>
  );
}

/**
 * BareMessages gives this component the timeline id as its key, so text typed in one chat doesn't
 * turn up in the next.
 */
function Composer({ timelineId }: { timelineId: string }) {
  const translate = useTranslate();
  const { stores, timeline } = ulmera();
  const draft = useRow(stores.drafts, timelineId)?.text?.text ?? "";
  // In a second tab a draft comes back a moment after it is written: keys pressed meanwhile count too.
  const [typed, setTyped] = useState<string | null>(null);
  // The typed text goes first, and an empty string counts as typed. Leaving the field sets it to
  // null, and the stored draft takes over.
  const text = typed ?? draft;
  const write = (written: string) => {
    setTyped(written);
    void timeline.setDraft(timelineId, create(FormattedTextSchema, { text: written }));
  };
  const send = (event: FormEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    // This blanks the field at once, without waiting for the draft to be cleared. The text sent
    // below is still that of the current render.
    setTyped("");
    void timeline.send({ target: { timelineId }, text: create(FormattedTextSchema, { text }) });
    void timeline.clearDraft(timelineId);
  };
  return (
    <form
      onSubmit={send}
      className="px-(--island-pad) pb-[max(var(--island-pad),var(--safe-bottom))]"
    >
      <div className="floating-island flex items-center gap-2 rounded-2xl p-2 pl-4">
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
      </div>
    </form>
  );
}
