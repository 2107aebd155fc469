import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { Ellipsis, Newspaper, UserPlus } from "lucide-react";
import { useTranslate } from "@/i18n/i18n";
import { appConfig } from "@/lib/app-config";
import { isDesktopApp, isFramelessWindow } from "@/lib/desktop";
import { useAppModeFeatures } from "@/shell/app-mode";
import { openFeedback } from "@/shell/requests/feedback";
import { useTaken } from "@/shell/requests/request";
import { isMobileTouchDevice } from "@/shell/web-app/device";
import { cn } from "@/ui/cn";
import { CountBadge } from "@/ui/controls/Badge";
import { Button } from "@/ui/controls/Button";
import { IconButton } from "@/ui/controls/IconButton";
import { saidInWideHeader } from "@/ui/controls/styles";
import { ActionMenu } from "@/ui/menus/ActionMenu";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";
import { DownloadAppButtons } from "@/widgets/install-app/DownloadAppButtons";
import { addressOf, downloads } from "@/widgets/install-app/downloads";
import { InstallAppButton } from "@/widgets/install-app/InstallAppButton";
import { useFriendInvites } from "@/widgets/invite-friend/friend-invites";
import { InviteFriendDialogHost } from "@/widgets/invite-friend/InviteFriendDialogHost";
import { openNewsFeed, useNewsUnreadCount } from "../news/entry";

/**
 * True only in a browser on a computer: inside the desktop app there is nothing left to download,
 * and mobile devices get the install button instead.
 */
const isDesktopBrowser = (): boolean => !isDesktopApp && !isMobileTouchDevice();

/** What the head of the first page offers. Where it is narrow, a menu holds the rest. */
export function HubHeaderActions() {
  const translate = useTranslate();
  // Without the calendar the page below is `ActivityHub`, which has a news card with its own way
  // to the feed, so no button is needed here.
  const { hasHubCalendar } = useAppModeFeatures();
  // There is nothing to call while no part takes `openFeedback`, and the button is then left out.
  // The feedback part takes it only while there is a client.
  const report = useTaken(openFeedback);
  return (
    <>
      {/* A window without a frame has the news in its title bar. */}
      {hasHubCalendar && !isFramelessWindow && <NewsButton />}
      <InviteFriendsButton />
      {isMobileTouchDevice() && <InstallAppButton variant="outline" size="sm" />}
      <div className="hidden items-center gap-2 @4xl:flex">
        {report && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => report({ category: FeedbackCategory.BUG })}
          >
            {translate("ulmera.app.feedback.entry")}
          </Button>
        )}
        {isDesktopBrowser() && <DownloadAppButtons />}
      </div>
      <HubOverflowMenu className="@4xl:hidden" />
    </>
  );
}

/**
 * On small screens only the icon shows, with the unread count at its corner. The text stays in
 * place for screen readers, so the button keeps its name.
 */
function NewsButton() {
  const translate = useTranslate();
  const unread = useNewsUnreadCount();
  return (
    <Button
      variant="ghost"
      size="sm"
      onClick={openNewsFeed}
      className="relative max-sm:size-10 max-sm:px-0 max-sm:text-muted-foreground"
    >
      <Newspaper className="size-4 max-sm:size-5" />
      <span className="max-sm:sr-only">{translate("ulmera.app.news.title")}</span>
      <CountBadge count={unread} className="max-sm:-top-0.5 max-sm:-right-0.5 max-sm:absolute" />
    </Button>
  );
}

/** Nothing for whoever has no invitations to give. */
export function InviteFriendsButton({ className }: { className?: string }) {
  const translate = useTranslate();
  // `open` is kept apart from `visible`, and the dialog host is rendered outside the check for
  // `visible`. A dialog that is open thus stays mounted even when the button goes away.
  const { visible, remaining, open, setOpen } = useFriendInvites();
  return (
    <>
      {visible && (
        <Button variant="soft" size="sm" onClick={() => setOpen(true)} className={className}>
          <UserPlus />
          <span className={saidInWideHeader}>{translate("ulmera.invite.button")}</span>
          <CountBadge count={remaining} />
        </Button>
      )}
      <InviteFriendDialogHost open={open} onOpenChange={setOpen} />
    </>
  );
}

/**
 * Collects the entries first and decides afterwards whether there is a menu at all. What is
 * offered here should match the wide buttons in `HubHeaderActions`, as one stands in for the
 * other.
 */
function HubOverflowMenu({ className }: { className: string }) {
  const translate = useTranslate();
  const report = useTaken(openFeedback);
  const items: ActionMenuItem[] = [];
  if (report) {
    items.push({
      kind: "action",
      label: translate("ulmera.app.feedback.entry"),
      onSelect: () => report({ category: FeedbackCategory.BUG }),
    });
  }
  // Downloads need a desktop browser and a configured address for releases; without either the
  // group is left out as a whole.
  if (isDesktopBrowser() && appConfig.releases.baseUrl) {
    items.push({
      kind: "group",
      label: translate("ulmera.app.downloads.button"),
      items: Object.values(downloads).map((download) => ({
        kind: "action",
        icon: <download.Icon />,
        label: translate(`ulmera.app.downloads.${download.label}`),
        // `noopener` and `noreferrer` keep the new tab from getting a handle on this window or
        // learning its address. `void` discards the result, so the handler returns nothing.
        onSelect: () => void window.open(addressOf(download), "_blank", "noopener,noreferrer"),
      })),
    });
  }
  // Without entries there is no trigger either, so nobody opens an empty menu. The return has to
  // stay below the hooks, which must run in the same order on each render.
  if (items.length === 0) return null;
  const label = translate("ulmera.hub.home.more");
  return (
    <ActionMenu
      mode="dropdown"
      align="end"
      title={label}
      items={items}
      trigger={<IconButton icon={<Ellipsis />} aria-label={label} className={cn(className)} />}
    />
  );
}
