/*
 * Lists the notifications in titled sections, narrowed by a tab, either as a page or under a
 * header of its own. The rows come live from the store, and the sections are derived from them and
 * the chosen tab, so marking or deleting changes the store and the list follows. Only the tab is
 * local state. Each row is wrapped for swiping, and opening one calls onClose, so the caller can
 * put the panel away.
 */
import { AtSign, Bell, CheckCheck, Info, type LucideIcon, X } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { isInviteNotification } from "@/derived/notifications/kinds";
import { type NotificationRow, useAllNotificationRows } from "@/derived/notifications/rows";
import { useTranslate } from "@/i18n/i18n";
import { useDerived } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { deleteNotification } from "@/shell/notifications/answer-notification";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Chip } from "@/ui/controls/Chip";
import { EmptyState } from "@/ui/controls/EmptyState";
import { IconButton } from "@/ui/controls/IconButton";
import { DialogAction } from "@/ui/overlays/DialogParts";
import { isCoarsePointer } from "@/ui/pointer";
import { NotificationItem } from "@/widgets/notifications/NotificationItem";
import { NotificationPermissionBanner } from "../banners/entry";
import { SwipeToDelete } from "./SwipeToDelete";
import { NOTIFICATION_TABS, type NotificationTab, notificationSections } from "./sections";

type Props = {
  /**
   * Called by the header's close button and after a notification was opened.
   */
  onClose: () => void;
  /** Fills a page that has a header of its own. */
  page?: boolean;
};

/** Nobody waits for it: what stays unread can be marked again. */
const markAllRead = () =>
  void ulmera()
    .notifications.markRead([], true)
    .catch(() => {});

/** The notification centre: who wanted what of the user, and when. */
export function NotificationsPanel({ onClose, page = false }: Props) {
  const t = useTranslate();
  const rows = useAllNotificationRows();
  const [tab, setTab] = useState<NotificationTab>("all");
  // An empty result, be it for this tab or for all, brings up the empty state below.
  const sections = useDerived(() => notificationSections(rows, tab), [rows, tab]);
  // Looks at all rows, not at those of the tab, because markAllRead isn't bound to the tab either.
  // The button can thus show above a tab without unread rows.
  const hasUnread = rows.some(({ notification }) => !notification.isRead);
  const markAllLabel = t("ulmera.left.notifications.markAllRead");
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {page ? (
        <>
          <NotificationPermissionBanner className="mx-3 mt-3" />
          {hasUnread && (
            <DialogAction
              aria-label={markAllLabel}
              pageChildren={<CheckCheck className="size-5" />}
              onClick={markAllRead}
            >
              {markAllLabel}
            </DialogAction>
          )}
        </>
      ) : (
        <header className="flex h-12 shrink-0 items-center gap-2 pr-2 pl-4">
          <h2 className="min-w-0 flex-1 truncate font-bold font-title text-base">
            {t("ulmera.left.notifications.title")}
          </h2>
          {hasUnread && (
            <Button variant="link" className="text-xs" onClick={markAllRead}>
              {markAllLabel}
            </Button>
          )}
          <IconButton
            icon={<X />}
            size="sm"
            title={t("ulmera.left.statusPopover.close")}
            onClick={onClose}
          />
        </header>
      )}
      <Tabs tab={tab} onChoose={setTab} className={cn(page && "pt-2")} />
      <div
        className={cn(
          "min-h-0 flex-1 overflow-y-auto overscroll-contain px-2 pb-2",
          page && "pb-[max(0.5rem,var(--safe-bottom))]",
        )}
      >
        {sections.length === 0 && (
          <EmptyState icon={<Bell />} title={t("ulmera.left.notifications.empty")} />
        )}
        {sections.map(({ key, title, rows }) => (
          <div key={key}>
            <h3 className="px-2 pt-3 pb-1 font-bold text-muted-foreground text-xs uppercase tracking-wider">
              {title}
            </h3>
            {/* No landmark: the first page has those, with the same names. */}
            <ul aria-label={title}>
              {rows.map((row) => (
                <li key={rowKey(row)}>
                  <PanelRow row={row} onClose={onClose} />
                </li>
              ))}
            </ul>
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * React compares keys as strings, so the id is turned into its text form. A stable key keeps a
 * row's swipe state with its notification when the list changes order.
 */
const rowKey = ({ notification }: NotificationRow) => uuidToString(notification.id);

/**
 * Offers deletion in two ways, by swipe and by the item itself, and both end in
 * deleteNotification.
 */
function PanelRow({ row, onClose }: { row: NotificationRow; onClose: () => void }) {
  const t = useTranslate();
  const { notification } = row;
  // An invite can be deleted in neither way: the swipe is off and the item gets no onDelete.
  const isInvite = isInviteNotification(notification);
  return (
    <SwipeToDelete
      enabled={isCoarsePointer() && !isInvite}
      label={t("ulmera.left.notifications.actions.delete")}
      onDelete={() => deleteNotification(notification)}
    >
      <NotificationItem
        row={row}
        onOpened={onClose}
        onDelete={isInvite ? undefined : deleteNotification}
      />
    </SwipeToDelete>
  );
}

/**
 * The Record type makes the compiler ask for an icon when a tab is added to NotificationTab.
 */
const tabIcons: Record<NotificationTab, LucideIcon> = { all: Bell, messages: AtSign, system: Info };

type TabsProps = {
  tab: NotificationTab;
  onChoose: (tab: NotificationTab) => void;
  className?: string;
};

/**
 * Holds no state: the chosen tab comes from the panel and a click is handed back to it.
 */
function Tabs({ tab, onChoose, className }: TabsProps) {
  const t = useTranslate();
  return (
    <div
      onWheel={({ deltaX, deltaY, currentTarget }) => {
        // Lets a plain mouse wheel move the tabs sideways: deltaY 100 with deltaX 0 adds 100 to
        // scrollLeft. A gesture that is mostly sideways, such as deltaX 40 with deltaY 5, is left
        // to the browser, which would otherwise scroll twice.
        if (Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
      }}
      className={cn("flex shrink-0 gap-0.5 sideways px-2 pb-1.5", className)}
    >
      {NOTIFICATION_TABS.map((id) => {
        // JSX takes a lowercase name for an HTML tag, so the component needs a capitalised
        // variable.
        const Icon = tabIcons[id];
        return (
          <Chip key={id} active={id === tab} aria-pressed={id === tab} onClick={() => onChoose(id)}>
            <Icon aria-hidden="true" />
            {t(`ulmera.left.notifications.tabs.${id}`)}
          </Chip>
        );
      })}
    </div>
  );
}
