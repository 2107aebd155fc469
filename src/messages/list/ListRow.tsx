import { memo } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { MessageViewProps } from "@/shell/slots/message-bubble";
import { MessageBubble } from "../bubble/entry";
import type { MessageListItem } from "./items";
import { DatePill, Divider, UnreadDivider } from "./pills";
import { ServiceNotice } from "./ServiceNotice";

type Props = {
  readonly item: MessageListItem;
  readonly view: MessageViewProps;
  readonly isActive: boolean;
  readonly isSelected: boolean;
  /** The message that is read once this has been seen. */
  readonly unreadMsgId?: bigint;
  /** A post whose views are counted. */
  readonly isPost: boolean;
};

/** One item of the list, in the element that the list finds it by. */
export const ListRow = memo(function ListRow({ item, view, unreadMsgId, isPost, ...flags }: Props) {
  const row = "row" in item ? item.row : undefined;
  return (
    <div
      data-mlrow={item.key}
      data-mlkind={item.kind}
      data-mldate={row && String(row.message.createdAtMs)}
      data-mlunread={unreadMsgId && String(unreadMsgId)}
      data-mlpost={isPost ? String(row?.msgId) : undefined}
      // What changes inside can't move anything outside, and paints little: a picture is higher than
      // one line of text.
      className="px-3 contain-content [overflow-clip-margin:1rem] sm:px-5"
    >
      <ItemContent item={item} view={view} {...flags} />
    </div>
  );
});

function ItemContent({
  item,
  view,
  ...flags
}: Pick<Props, "item" | "view" | "isActive" | "isSelected">) {
  switch (item.kind) {
    case "date":
      return <DatePill date={item.date} />;
    case "unread":
      return <UnreadDivider />;
    case "service":
      return (
        <ServiceNotice item={item} target={view.target} onJumpToMessage={view.onJumpToMessage} />
      );
    case "message": {
      const { row, album, isFirstInGroup, isLastInGroup } = item;
      const isRoot = view.threadMode && row.msgId > 0n && row.msgId === view.target.threadRootMsgId;
      return (
        <>
          <MessageBubble {...view} {...flags} {...{ row, album, isFirstInGroup, isLastInGroup }} />
          {isRoot && <CommentsDivider />}
        </>
      );
    }
  }
}

function CommentsDivider() {
  const translate = useTranslate();
  return <Divider isQuiet>{translate("ulmera.middle.thread.commentsTo")}</Divider>;
}
