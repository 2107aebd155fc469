/*
 * Turns a list of entry names into menu items with an icon and a translated label. The order and
 * choice of entries come from the caller; here each name is looked up in a table that is rebuilt
 * on each render, as some looks depend on the message. A selected item passes its name to
 * runEntry, together with the message as it is by then and the target as it was when the menu
 * opened.
 */
import {
  CheckCheck,
  CircleCheck,
  CircleMinus,
  Copy,
  Download,
  FolderOpen,
  Forward,
  ListChecks,
  type LucideIcon,
  MessageSquareText,
  Pencil,
  Pin,
  PinOff,
  Reply,
  Search,
  SendHorizontal,
  TextQuote,
  Trash2,
  Undo2,
  X,
} from "lucide-react";
import { Fragment } from "react";
import { savedPaths } from "@/client/files/saved-paths";
import { type TextValues, useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { uuidToString } from "@/schema/ids";
import { ContextMenuItem, ContextMenuSeparator } from "@/ui/menus/ContextMenu";
import { MenuItemContent } from "@/ui/menus/MenuItemContent";
import type { MenuContentProps } from "./MenuContent";
import type { MenuEntry } from "./menu-entries";
import { fileOfMenu, runEntry } from "./run-entry";

type Look = readonly [icon: LucideIcon, label: TextKey, values?: TextValues];

const inMenu = "ulmera.middle.bubble.context";

function looksOf({ bubble: { row, isSelected }, target }: MenuContentProps, isSaved: boolean) {
  const { todoItem, entity } = target;
  return {
    reply: [Reply, `${inMenu}.reply`],
    quoteReply: [TextQuote, `${inMenu}.quoteReply`],
    copySelected: [Copy, `${inMenu}.copySelected`],
    searchSelected: [Search, `${inMenu}.searchSelected`],
    toggleTodo: [ListChecks, `${inMenu}.${todoItem?.isDone ? "todoUncheck" : "todoCheck"}`],
    copyTodo: [Copy, `${inMenu}.todoCopy`],
    copyOption: [Copy, `${inMenu}.pollCopyOption`],
    retractVote: [Undo2, "ulmera.middle.poll.message.retractVote"],
    copyEntity: [Copy, `${inMenu}.copyEntity`, { value: entity }],
    edit: [Pencil, `${inMenu}.edit`],
    copyText: [Copy, `${inMenu}.copyText`],
    download: isSaved ? [FolderOpen, `${inMenu}.showInFolder`] : [Download, `${inMenu}.download`],
    togglePin: row.message.isPinned ? [PinOff, `${inMenu}.unpin`] : [Pin, `${inMenu}.pin`],
    forward: [Forward, `${inMenu}.forward`],
    thread: [MessageSquareText, `${inMenu}.thread`],
    toggleSelected: isSelected
      ? [CircleMinus, `${inMenu}.unselect`]
      : [CircleCheck, `${inMenu}.select`],
    closePoll: [CheckCheck, `${inMenu}.closePoll`],
    sendNow: [SendHorizontal, "ulmera.middle.scheduled.sendNow"],
    cancel: [X, "ulmera.middle.scheduled.cancel"],
    delete: [Trash2, `${inMenu}.delete`],
  } satisfies Record<MenuEntry, Look>;
}

/**
 * These are drawn as destructive and get a separator above them, so they are expected at the end
 * of the list.
 */
const destructive: readonly MenuEntry[] = ["cancel", "delete"];

/** What can be done with the message. */
export function MenuEntries(props: MenuContentProps) {
  const translate = useTranslate();
  const { bubble, target, entries, current } = props;
  const file = fileOfMenu(bubble, target);
  // A file with a saved path shows "showInFolder" in place of "download". The entry is still
  // called `download`, and that is the name runEntry receives.
  const isSaved = savedPaths.get()[uuidToString(file?.id) ?? ""] !== undefined;
  // The wider type lets every look be taken apart into three, though most of them have only an
  // icon and a label.
  const looks: Record<MenuEntry, Look> = looksOf(props, isSaved);
  return entries.map((entry, index) => {
    const [Icon, label, values] = looks[entry];
    // With "sendNow cancel" the separator stands between the two; a destructive entry at index 0
    // gets none.
    const isLast = destructive.includes(entry);
    return (
      <Fragment key={entry}>
        {isLast && index > 0 && <ContextMenuSeparator />}
        <ContextMenuItem
          variant={isLast ? "destructive" : "default"}
          onSelect={() => runEntry(entry, current(), target)}
        >
          <MenuItemContent icon={<Icon />} destructive={isLast}>
            {translate(label, values)}
          </MenuItemContent>
        </ContextMenuItem>
      </Fragment>
    );
  });
}
