/*
 * Chooses how one shared item is drawn by the kind of its tab, and prepares what the kinds have in
 * common: the author, the line of origin and the jump. Sender and file are read from the stores
 * within the row, so they can change without new props. `memo` compares the item, the tab and the
 * timeline.
 */
import { memo } from "react";
import { ulmera } from "@/client/current-client";
import type { ContentTabId } from "@/derived/messages/content-kinds";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { formatShortDateTime } from "@/text/dates";
import { userLabel } from "@/text/names";
import { joined } from "../joined";
import { PanelRowButton } from "../PanelRowButton";
import { contentIcons } from "./content-icons";
import { SharedAudioRow } from "./SharedAudioRow";
import { SharedFileRow } from "./SharedFileRow";
import { SharedLinkRow } from "./SharedLinkRow";
import { firstFileOf, isSameItem, type SharedItem } from "./shared-items";

type Props = {
  tab: Exclude<ContentTabId, "media">;
  item: SharedItem;
  timelineId: string;
  /**
   * Left out of the comparison in `memo`, since `SearchTab` makes a new function at each render
   * and comparing it would redraw every row.
   */
  onJump: (msgId: bigint) => void;
};

/** One thing that was shared, in the manner of its kind. */
export const SharedRow = memo(
  function SharedRow({ tab, item, timelineId, onJump }: Props) {
    const translate = useTranslate();
    const { message, poll, todo } = item;
    const { users, files } = ulmera().stores;
    const sender = useRow(users, uuidToString(message.senderUserId));
    const file = useDerived(() => firstFileOf(message, files), [message, files]);
    const author = userLabel(sender);
    const origin = joined(author, formatShortDateTime(message.createdAtMs));
    // The id is bound here, so the rows call `onJump` without arguments.
    const row = { item, origin, onJump: () => onJump(message.msgId) };
    switch (tab) {
      case "voice":
      case "music":
        return (
          <SharedAudioRow {...row} {...{ file, author, timelineId }} isMusic={tab === "music"} />
        );
      case "links":
        return <SharedLinkRow {...row} />;
      case "files":
        return <SharedFileRow {...row} file={file} />;
      default: {
        // Only polls and checklists get here; an empty title gives way to the name of the kind.
        const title = tab === "polls" ? poll?.question?.text : todo?.title?.text;
        return (
          <PanelRowButton
            icon={contentIcons[tab]}
            title={title || translate(`ulmera.right.info.kindLabel.${tab}`)}
            sub={origin}
            onClick={row.onJump}
          />
        );
      }
    }
  },
  (before, now) =>
    isSameItem(before.item, now.item) &&
    before.tab === now.tab &&
    before.timelineId === now.timelineId,
);
