/*
 * Shows the messages that a user has scheduled in a chat and lets them be sent at once or
 * cancelled. The scheduled messages of the timeline are picked first, then turned into rows
 * together with the queued ones and the current time. `useScheduledActions` supplies the handlers,
 * finds the message behind a row and lets one action run at a time.
 */
import type { ScheduledMessage } from "@proto/ulmera/v1/domain/timeline_pb";
import { CalendarClock } from "lucide-react";
import { useMemo, useRef } from "react";
import { ulmera } from "@/client/current-client";
import { DEFAULT_CHAT_CAPABILITIES } from "@/derived/messages/capabilities";
import type { MessageRow } from "@/derived/messages/message-row";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { useShownChat } from "@/shell/navigation/peeks";
import { clearRightPanel } from "@/shell/navigation/right-panel";
import { chatRefOf, chatTitle } from "@/text/chat-names";
import { EmptyState } from "@/ui/controls/EmptyState";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { toastError } from "@/ui/overlays/toast-error";
import { SyncPhase } from "@/wire/phases";
import { MessageList } from "../../list/entry";
import { PanelHeader } from "../PanelHeader";
import { sideList } from "../side-list";
import { scheduledOf, scheduledRows } from "./scheduled-rows";
import { sendScheduledNow } from "./send-now";

/** What the user has written for later. */
export function ScheduledBody({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const { stores } = ulmera();
  const chat = useShownChat(chatId);
  const target = useMemo(() => chatRefOf(chat), [chat]);
  const timelineId = target?.timelineId ?? "";
  const title = useDerived(
    () => chatTitle(chat, stores.users, stores.selfId.get()),
    [chat, stores],
  );
  // `isSameList` keeps the old array while its entries are the same, so the rows, which depend on
  // it, aren't set up again for nothing.
  const scheduled = useDerived(
    () => scheduledOf(stores.scheduled.values(), timelineId),
    [stores, timelineId],
    isSameList,
  );
  const rows = useDerived(() => {
    // Ids whose message is no longer pending are skipped. `flatMap` builds a new array, so the
    // sorting in place below leaves the store's data alone.
    const ids = stores.pendingIdsByTimeline.get(timelineId) ?? [];
    const queued = ids.flatMap((id) => stores.pendingMessages.get(id) ?? []);
    queued.sort((a, b) => a.queuedAtMs - b.queuedAtMs);
    // Without a line nobody knows what has gone out since.
    const nowMs = stores.syncPhase.get() === SyncPhase.Live ? Date.now() : 0;
    // At a time of 0 no message is overdue. One due at 9 would count as failed when it is 9, but
    // not while the connection is down.
    const { selfId, users } = stores;
    return scheduledRows(scheduled, queued, { selfId: selfId.get(), users, nowMs });
  }, [stores, timelineId, scheduled]);
  const mode = useScheduledActions(timelineId, scheduled);
  const count = translate("ulmera.middle.scheduled.count", { count: scheduled.length });
  return (
    <>
      <PanelHeader
        icon={CalendarClock}
        title={translate("ulmera.middle.scheduled.title")}
        subtitle={`${title} · ${count}`}
        onClose={clearRightPanel}
      />
      {target && scheduled.length > 0 ? (
        <MessageList
          {...sideList}
          threadMode
          scheduledMode={mode}
          rows={rows}
          target={target}
          caps={DEFAULT_CHAT_CAPABILITIES}
          onDelete={mode.onCancel}
        />
      ) : (
        <EmptyState
          icon={<CalendarClock />}
          title={translate("ulmera.middle.scheduled.empty")}
          className="m-auto"
        />
      )}
    </>
  );
}

/** What can be done with scheduled messages: one thing at a time. */
function useScheduledActions(timelineId: string, scheduled: readonly ScheduledMessage[]) {
  const translate = useTranslate();
  const confirm = useConfirm();
  // A ref changes at once, while state would wait for the next render and let a quick second click
  // through.
  const isBusy = useRef(false);
  // The handlers below are memoised and would otherwise keep the list from the render that made
  // them. Through the ref they find the current one.
  const latest = useRef(scheduled);
  latest.current = scheduled;
  return useMemo(() => {
    const client = ulmera();
    const act = async (row: MessageRow, action: (one: ScheduledMessage) => Promise<void>) => {
      // A scheduled row carries the message's id in `pendingRandomId`. If the message has gone in
      // the meantime, nothing is found and the click does nothing.
      const one = latest.current.find(({ id }) => uuidToString(id) === row.pendingRandomId);
      if (!one || isBusy.current) return;
      // Set before the first await, so a second action can't start in between.
      isBusy.current = true;
      try {
        await action(one);
      } catch (error) {
        toastError("ulmera.middle.scheduled.failed", error);
      } finally {
        // Runs after a failure as well; otherwise one error would block all later actions.
        isBusy.current = false;
      }
    };
    return {
      onSendNow: (row: MessageRow) =>
        void act(row, async (one) => {
          // Closing the panel waits for the sending. If that throws, the panel stays open and
          // `act` reports the error. A failure to open the timeline afterwards is ignored, since
          // the message has been sent by then.
          await sendScheduledNow(client, timelineId, one);
          clearRightPanel();
          // Its place is at the end, wherever the user reads. Without a line it shows there later.
          void client.timeline.open(timelineId, { toTail: true }).catch(() => {});
        }),
      onCancel: (row: MessageRow) =>
        void act(row, async ({ id }) => {
          // The question is part of the action, so nothing else can be started while the dialog is
          // open. Declining leaves the message scheduled and frees the flag.
          const isSure = await confirm({
            title: translate("ulmera.confirm.cancelScheduled.title"),
            description: translate("ulmera.confirm.cancelScheduled.description"),
            confirmLabel: translate("ulmera.confirm.cancelScheduled.confirm"),
          });
          if (isSure) await client.timeline.cancelScheduled(uuidToString(id) ?? "");
        }),
    };
  }, [timelineId, translate, confirm]);
}
