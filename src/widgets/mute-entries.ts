import { MUTE_FOREVER } from "@/client/zones/chats-zone";
import { translate } from "@/i18n/i18n";
import { hourMs } from "@/lib/durations";
import type { ActionMenuItem } from "@/ui/menus/action-menu-items";

const spans = [
  ["mute1h", hourMs],
  ["mute8h", 8 * hourMs],
  ["mute2d", 48 * hourMs],
  ["muteForever", null],
] as const;

/** The menu of a chat in the list, or the one in its head: each has words of its own. */
type Menu = "left.chatListItem.contextMenu" | "middle.header.menu";

/** For how long a chat can be muted, as entries of a menu. `mute` gets when it ends. */
export const muteEntries = (
  mute: (untilMs: number | bigint) => void,
  menu: Menu = "left.chatListItem.contextMenu",
): readonly ActionMenuItem[] =>
  spans.map(([name, ms]) => ({
    kind: "action",
    label: translate(`ulmera.${menu}.${name}`),
    onSelect: () => mute(ms === null ? MUTE_FOREVER : Date.now() + ms),
  }));
