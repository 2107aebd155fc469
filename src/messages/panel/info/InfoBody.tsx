/*
 * Shows a chat's head, details, events and tabs in one scrolling column below a fixed header. The
 * chosen tab comes in as a prop and is checked against the tabs this chat may show; a click on a
 * chip asks navigation for another. The content of the active tab gets the scrolling element, as
 * it has no scroller of its own here.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { Info, SlidersHorizontal } from "lucide-react";
import { memo, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { type InfoTab, infoTabs } from "@/shell/info-tabs";
import { PartPlace } from "@/shell/lazy-part";
import { useShownChat } from "@/shell/navigation/peeks";
import { closeRightPanel, setInfoTab } from "@/shell/navigation/right-panel";
import { administerChat } from "@/shell/requests/chats";
import { useTaken } from "@/shell/requests/request";
import { chatEventsSlot } from "@/shell/slots/right-panel";
import { Slot } from "@/shell/slots/slot";
import { chatRefOf } from "@/text/chat-names";
import { Chip } from "@/ui/controls/Chip";
import { IconButton } from "@/ui/controls/IconButton";
import { TabStrip } from "@/ui/controls/TabStrip";
import { defaultInfoTab } from "../default-tab";
import { PanelHeader } from "../PanelHeader";
import { InfoDetails } from "./InfoDetails";
import { InfoHero } from "./InfoHero";
import { InfoTabSkeleton } from "./InfoTabSkeleton";

type Props = { chatId: string; tab?: string };

/** Everything that belongs to a chat: who it is, who is in it, what was shared. It scrolls as one. */
export const InfoBody = memo(function InfoBody({ chatId, tab }: Props) {
  const translate = useTranslate();
  const chat = useShownChat(chatId);
  // Stays false until the chat is known.
  const isPersonal = chat?.kind === ChatKind.DIRECT || chat?.kind === ChatKind.SAVED;
  // Personal chats have nothing to manage, so no permissions are asked for.
  const { canManageAnything } = useChatPermissions(isPersonal ? null : chatId);
  // The manage button needs a taker for this request as well as the permission.
  const administer = useTaken(administerChat);
  // State and not a ref: the tab content waits for the element, and setting it causes the render
  // that draws the content. With another chat the keyed element is replaced, and this follows.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // A chat can be shown without being in the store of chats; who sees it that way counts as a mere
  // visitor.
  const isMember = useRow(ulmera().stores.chats, chatId) !== undefined;
  // A direct chat loses the tabs of groups, and a visitor loses those for members.
  const tabs = useValue(infoTabs).filter(
    ({ isOfGroups, isForMembers }) => !(isOfGroups && isPersonal) && (isMember || !isForMembers),
  );
  // An address may name a tab that this chat doesn't have.
  const wanted = tabs.find(({ id }) => id === tab);
  // With an unknown tab in a group, a member gets "members" and a visitor "media". While the chat
  // is unknown and no tab fits, none is active.
  const activeId = wanted?.id ?? (chat ? defaultInfoTab(chat, isMember) : null);
  // Looked up again because the default may not be among the tabs left; then no tab content is
  // drawn.
  const active = tabs.find(({ id }) => id === activeId);
  const target = chatRefOf(chat);
  return (
    <>
      <PanelHeader
        icon={Info}
        title={translate("ulmera.right.info.title")}
        onClose={closeRightPanel}
      >
        {administer && canManageAnything && (
          <IconButton
            icon={<SlidersHorizontal />}
            title={translate("ulmera.right.info.manage")}
            onClick={() => administer({ chatId })}
          />
        )}
      </PanelHeader>
      <div
        ref={setScroller}
        // Another chat begins at its top.
        key={chatId}
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain pb-4"
      >
        <div className="flex min-h-full flex-col">
          {chat && <InfoHero chat={chat} />}
          {chat && <InfoDetails chat={chat} />}
          <Slot of={chatEventsSlot} chatId={chatId} />
          <TabStrip
            label={translate("ulmera.right.info.title")}
            activeId={activeId}
            className="mt-3 mb-1 px-4 py-1"
          >
            {tabs.map((one) => (
              <InfoTabChip key={one.id} tab={one} isActive={one.id === activeId} />
            ))}
          </TabStrip>
          {active && target && scroller && (
            <div
              role="tabpanel"
              aria-label={translate(active.label)}
              className="flex flex-1 flex-col"
            >
              <PartPlace fallback={<InfoTabSkeleton />}>
                <active.Content key={active.id} {...target} scroller={scroller} />
              </PartPlace>
            </div>
          )}
        </div>
      </div>
    </>
  );
});

/**
 * Keeps no choice of its own: the parent says which chip is active, and a click just reports the
 * id. The active chip alone can be reached with the Tab key.
 */
function InfoTabChip({ tab, isActive }: { tab: InfoTab; isActive: boolean }) {
  const translate = useTranslate();
  return (
    <Chip
      role="tab"
      aria-selected={isActive}
      tabIndex={isActive ? 0 : -1}
      active={isActive}
      onClick={() => setInfoTab(tab.id)}
    >
      <tab.icon aria-hidden="true" />
      {translate(tab.label)}
    </Chip>
  );
}
