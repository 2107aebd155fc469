/*
 * Draws the button below a message that counts the answers in its thread and opens or closes that
 * thread in the right panel. Whether it looks open is read from the panel's own state, so it also
 * follows changes made elsewhere. While the panel's slot is empty the button is disabled but still
 * shows the count.
 */
import type { ThreadMeta } from "@proto/ulmera/v1/domain/timeline_pb";
import { ChevronRight, MessageSquareText } from "lucide-react";
import type { MouseEvent } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { clearRightPanel, openThreadPanel, rightPanel } from "@/shell/navigation/right-panel";
import { rightPanelSlot } from "@/shell/slots/right-panel";
import { cn } from "@/ui/cn";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";

const mostFaces = 3;

/** How many have answered in the message's thread, and the way there. */
export function CommentsFooter({ meta, chatId }: { meta: ThreadMeta; chatId: string }) {
  const translate = useTranslate();
  const { users } = ulmera().stores;
  // The cut comes before the lookup: of five repliers the first three are looked up, and an
  // unknown one among them leaves two faces, not the fourth's. With none known, an icon takes
  // their place.
  const repliers = useDerived(
    () =>
      meta.replierUserIds
        .slice(0, mostFaces)
        .flatMap((id) => users.get(uuidToString(id) ?? "") ?? []),
    [meta, users],
    isSameList,
  );
  // Chat and root message both have to match, or another open thread would mark this button and a
  // press would close it.
  const isOpen = useDerived(() => {
    const panel = rightPanel.get();
    return (
      panel?.kind === "thread" && panel.chatId === chatId && panel.rootMsgId === meta.rootMsgId
    );
  }, [meta, chatId]);
  const hasPanel = useValue(rightPanelSlot.filling) !== null;
  const press = (event: MouseEvent) => {
    // Keeps the press from the click handlers of elements around the button.
    event.stopPropagation();
    if (isOpen) clearRightPanel();
    else openThreadPanel(chatId, meta.rootMsgId);
  };
  return (
    <button
      type="button"
      disabled={!hasPanel}
      onClick={press}
      className={cn(
        "bubble-comments flex items-center gap-2 border-foreground/8 border-t px-3 py-[0.4375rem] text-[0.8125rem]",
        isOpen
          ? "bg-primary-soft text-primary-soft-foreground"
          : "text-primary-text enabled:hover:bg-tint-hover",
      )}
    >
      {repliers.length > 0 ? (
        <AvatarStack>
          {repliers.map((user) => (
            <UserAvatar key={uuidToString(user.id)} user={user} size="xs" />
          ))}
        </AvatarStack>
      ) : (
        <MessageSquareText aria-hidden="true" className="size-4" />
      )}
      <b className="flex-1 text-left font-semibold">
        {translate("ulmera.middle.bubble.commentsCount", { count: meta.replyCount })}
      </b>
      {hasPanel && <ChevronRight aria-hidden="true" className="size-4" />}
    </button>
  );
}
