import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow, useValue } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsPageBody, SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { AlertQuestion } from "../AlertQuestion";
import { asNamedInChat, memberName, userIdOf } from "../members/member-names";

const texts = "ulmera.settings.peer";
const nobody: readonly ChatParticipant[] = [];

/** Gives the chat to another member. */
export function TransferOwnershipPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const { participants, selfId } = client.stores;
  const ownId = useValue(selfId);
  const members = useRow(participants, chatId) ?? nobody;
  const others = members.filter((member) => userIdOf(member) !== ownId);
  const [heir, setHeir] = useState<{ id: string; name: string } | null>(null);
  const action = translate(`${texts}.members.actions.transferOwnership`);
  // The page stays once the chat is given away.
  const { isOwner } = useChatPermissions(chatId);
  const transfer = async (userId: string) => {
    try {
      await client.chats.transferOwnership(chatId, userId);
    } catch (error) {
      pageLog("web", "error", "[transfer] failed", { err: String(error) });
    }
  };
  return (
    <SettingsPageBody title={action} description={translate(`${texts}.transfer.description`)}>
      {others.length === 0 ? (
        <p className="py-6 text-center text-muted-foreground text-sm">
          {translate(`${texts}.transfer.empty`)}
        </p>
      ) : (
        <SettingsRows>
          {others.map((member) => (
            <HeirRow
              key={userIdOf(member)}
              member={member}
              action={isOwner ? action : null}
              onChoose={(name) => setHeir({ id: userIdOf(member), name })}
            />
          ))}
        </SettingsRows>
      )}
      <AlertQuestion
        question={
          heir && {
            title: translate(`${texts}.members.transferConfirm.title`),
            description: translate(`${texts}.members.transferConfirm.description`, {
              name: heir.name,
            }),
            cancel: translate("ulmera.common.actions.cancel"),
            confirm: action,
            onConfirm: () => void transfer(heir.id),
          }
        }
        onClose={() => setHeir(null)}
      />
    </SettingsPageBody>
  );
}

type RowProps = {
  member: ChatParticipant;
  action: string | null;
  onChoose: (name: string) => void;
};

function HeirRow({ member, action, onChoose }: RowProps) {
  const user = useRow(ulmera().stores.users, userIdOf(member));
  return (
    <div className="flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 py-2">
      <UserAvatar user={user} size="sm" openProfile />
      <DisplayName user={asNamedInChat(member, user)} className="flex-1 font-semibold text-sm" />
      {action && (
        <Button variant="outline" onClick={() => onChoose(memberName(member, user))}>
          {action}
        </Button>
      )}
    </div>
  );
}
