/*
 * Draws the settings of one chat: a list of pages made from the chat's row, the user's
 * permissions, the number of join requests and the pages that other parts register, with the
 * chosen page beside it. The id of that page is the state that ties them together: the shell sets
 * it, `Page` turns it into a component, and cancelling a deletion sets it back to "general". The
 * dialog asks to be closed when its chat is gone, except on the delete page, which does so itself.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { isSameList } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { chatSettingsPages } from "@/shell/chat-settings-pages";
import { PartPlace } from "@/shell/lazy-part";
import { LateSpinner } from "@/ui/controls/Spinner";
import { SettingsShell } from "@/widgets/settings-shell/SettingsShell";
import { joinRequestsOf } from "./chat-invites";
import { DeletePage } from "./danger/DeletePage";
import { TransferOwnershipPage } from "./danger/TransferOwnershipPage";
import { PeerEventsPage } from "./events/PeerEventsPage";
import { PeerGeneralPage } from "./general/PeerGeneralPage";
import { BansPage } from "./invites/BansPage";
import { InviteLinksPage } from "./invites/InviteLinksPage";
import { JoinRequestsPage } from "./invites/JoinRequestsPage";
import { PeerMembers } from "./members/PeerMembers";
import { listPages, type PageId } from "./pages";
import { ContentPolicySection } from "./policies/ContentPolicySection";
import { PeerAccessPage } from "./policies/JoinPolicySection";
import { RolesPage } from "./roles/RolesPage";
import { ForumTopicsPage } from "./topics/ForumTopicsPage";
import { useCloseWhenGone } from "./use-close-when-gone";

type Props = {
  /**
   * With null no page is drawn and the chat counts as not shown, whatever `open` says.
   */
  chatId: string | null;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

/**
 * Only topics and forums have keys of their own. A group, a channel and a chat whose row is
 * missing all get the last one.
 */
function titleKey(chat: Chat | undefined): TextKey {
  if (chat?.kind === ChatKind.TOPIC) return "ulmera.settings.topic.title";
  if (chat?.kind === ChatKind.FORUM) return "ulmera.settings.forum.title";
  return "ulmera.settings.chat.titleChannel";
}

/** Administrates a group, a channel, a forum or a topic: the pages that the user's rights allow. */
export function PeerSettingsDialog({ chatId, open, onOpenChange }: Props) {
  const translate = useTranslate();
  const { chats, invites } = ulmera().stores;
  const chat = useRow(chats, chatId);
  const permissions = useChatPermissions(chatId);
  const requestCount = useDerived(() => joinRequestsOf(invites, chatId).length, [invites, chatId]);
  const [activePage, setActivePage] = useState("general");
  // `filter` makes a new array at each run, so `isSameList` compares the contents. Without a chat
  // row the list is empty.
  const brought = useDerived(
    () => chatSettingsPages.get().filter(({ isListed }) => chat && isListed(chat)),
    [chat],
    isSameList,
  );
  // Every opening, and every other chat, begins with the first page.
  const shown = open ? chatId : null;
  // State is set while rendering, so the old page isn't drawn for the new chat first. `lastShown`
  // must be set as well, or the condition would stay true and render without end. Closing turns
  // `shown` into null and keeps the page; the next opening resets it.
  const [lastShown, setLastShown] = useState(shown);
  if (shown !== lastShown) {
    setLastShown(shown);
    if (shown) setActivePage("general");
  }

  // Whoever deletes the chat knows why it is gone.
  useCloseWhenGone(activePage === "delete" ? null : shown, () => onOpenChange(false));

  // The labels are still text keys here and are translated for the shell; the other fields of an
  // item pass through.
  const groups = listPages({ chat, permissions, requestCount, brought }).map(
    ({ id, label, items }) => ({
      id,
      label: translate(label),
      items: items.map((item) => ({ ...item, label: translate(item.label) })),
    }),
  );
  return (
    <SettingsShell
      open={open}
      onOpenChange={onOpenChange}
      title={translate(titleKey(chat))}
      subtitle={chat?.title}
      groups={groups}
      activeId={activePage}
      onSelectId={setActivePage}
    >
      {chatId && (
        <Page
          key={chatId}
          id={activePage}
          chatId={chatId}
          kind={chat?.kind}
          backToGeneral={() => setActivePage("general")}
          close={() => onOpenChange(false)}
        />
      )}
    </SettingsShell>
  );
}

type PageProps = {
  id: string;
  chatId: string;
  kind: ChatKind | undefined;
  /**
   * Used by the delete page alone, as its cancel, just as `close` is what it calls after deleting.
   */
  backToGeneral: () => void;
  close: () => void;
};

/** A page stays while it is read, even when the list no longer has it. */
function Page({ id, chatId, kind, backToGeneral, close }: PageProps) {
  // Looked up among all the registered pages without asking `isListed`, so an open page survives
  // its chat no longer qualifying. A registered page also wins over a built-in one with the same
  // id.
  const brought = useValue(chatSettingsPages).find((page) => page.id === id);
  if (brought) {
    return (
      <PartPlace fallback={<LateSpinner className="m-auto size-6" />}>
        <brought.Page chatId={chatId} />
      </PartPlace>
    );
  }
  // `id` is a plain string, and the cast doesn't check it. One that matches no case, such as that
  // of a page unregistered meanwhile, returns nothing.
  switch (id as PageId) {
    case "general":
      return <PeerGeneralPage chatId={chatId} />;
    case "content":
      return <ContentPolicySection chatId={chatId} />;
    case "access":
      return <PeerAccessPage chatId={chatId} />;
    case "topics":
      return <ForumTopicsPage chatId={chatId} />;
    case "events":
      return <PeerEventsPage chatId={chatId} />;
    case "members":
      // `kind` is undefined while the row is missing, which counts as not being a channel.
      return <PeerMembers chatId={chatId} isBroadcast={kind === ChatKind.CHANNEL} />;
    case "roles":
      return <RolesPage chatId={chatId} isForum={kind === ChatKind.FORUM} />;
    case "invites":
      return <InviteLinksPage chatId={chatId} />;
    case "requests":
      return <JoinRequestsPage chatId={chatId} />;
    case "bans":
      return <BansPage chatId={chatId} />;
    case "transfer":
      return <TransferOwnershipPage chatId={chatId} />;
    case "delete":
      // Closing when the chat is gone is switched off on this page, so `onDeleted` has to close
      // the dialog.
      return <DeletePage chatId={chatId} onCancel={backToGeneral} onDeleted={close} />;
  }
}
