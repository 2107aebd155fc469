import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import type { TextKey } from "@/i18n/keys";
import { useDerived, useRow } from "@/lib/store/hooks";
import { SettingsShell } from "@/widgets/settings-shell/SettingsShell";
import { joinRequestsOf } from "./chat-invites";
import { DeletePage } from "./danger/DeletePage";
import { PeerGeneralPage } from "./general/PeerGeneralPage";
import { listPages, type PageId } from "./pages";
import { ContentPolicySection } from "./policies/ContentPolicySection";
import { PeerAccessPage } from "./policies/JoinPolicySection";

type Props = {
  chatId: string | null;
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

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
  const [activePage, setActivePage] = useState<PageId>("general");
  // Every opening, and every other chat, begins with the first page.
  const shown = open ? chatId : null;
  const [lastShown, setLastShown] = useState(shown);
  if (shown !== lastShown) {
    setLastShown(shown);
    if (shown) setActivePage("general");
  }

  const groups = listPages({ chat, permissions, requestCount }).map(({ id, label, items }) => ({
    id,
    label: translate(label),
    items: items.map((item) => ({ ...item, label: translate(item.label) })),
  }));
  return (
    <SettingsShell
      open={open}
      onOpenChange={onOpenChange}
      title={translate(titleKey(chat))}
      subtitle={chat?.title}
      groups={groups}
      activeId={activePage}
      onSelectId={(id) => setActivePage(id as PageId)}
    >
      {chatId && (
        <Page
          key={chatId}
          id={activePage}
          chatId={chatId}
          backToGeneral={() => setActivePage("general")}
          close={() => onOpenChange(false)}
        />
      )}
    </SettingsShell>
  );
}

type PageProps = { id: PageId; chatId: string; backToGeneral: () => void; close: () => void };

/** A page stays while it is read, even when the list no longer has it. */
function Page({ id, chatId, backToGeneral, close }: PageProps) {
  switch (id) {
    case "general":
      return <PeerGeneralPage chatId={chatId} />;
    case "content":
      return <ContentPolicySection chatId={chatId} />;
    case "access":
      return <PeerAccessPage chatId={chatId} />;
    case "delete":
      return <DeletePage chatId={chatId} onCancel={backToGeneral} onDeleted={close} />;
  }
}
