import type { ClientWork } from "@/client/tasks/client-work";
import { countText } from "@/text/count-text";

const waitMs = 400;

/** The title of the page without a number of unread messages before it. */
export const baseDocumentTitle = (): string => document.title.replace(/^\(\d+\+?\)\s*/, "");

function showOnAppIcon(count: number): void {
  // Browsers without installed apps have neither.
  const shown = count > 0 ? navigator.setAppBadge?.(count) : navigator.clearAppBadge?.();
  shown?.catch(() => {});
}

/** Shows in the page's title and on the icon of the installed app how many messages are unread. */
export const showUnreadTitle: ClientWork = ({ stores: { readStates } }) => {
  const baseTitle = baseDocumentTitle();
  let shown = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const show = (count: number) => {
    if (count === shown) return;
    shown = count;
    document.title = count > 0 ? `(${countText(count)}) ${baseTitle}` : baseTitle;
    showOnAppIcon(count);
  };
  const countSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      show([...readStates.values()].reduce((sum, { unreadCount }) => sum + unreadCount, 0));
    }, waitMs);
  };
  countSoon();
  const stopListening = readStates.listen(countSoon);
  return () => {
    stopListening();
    clearTimeout(timer);
    show(0);
  };
};
