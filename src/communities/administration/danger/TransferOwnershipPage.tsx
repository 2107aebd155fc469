import type { ChatParticipant } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsPageBody } from "@/widgets/settings-shell/SettingsBlock";
import { AlertQuestion } from "../AlertQuestion";
import { MemberRows } from "../members/MemberRows";
import { asNamedInChat, canOwnChat, memberName, userIdOf } from "../members/member-names";
import { useMembers } from "../members/use-members";
import { reportRefusal } from "../report-refusal";

const texts = "ulmera.settings.peer";

/** Gives the chat to another member. */
export function TransferOwnershipPage({ chatId }: { chatId: string }) {
  const translate = useTranslate();
  const client = ulmera();
  const ownId = useValue(client.stores.selfId);
  const loaded = useMembers(chatId, false);
  const { users } = client.stores;
  const others = useDerived(
    () =>
      loaded.members.filter((member) => {
        const userId = userIdOf(member);
        return userId !== ownId && canOwnChat(users.get(userId));
      }),
    [loaded.members, ownId, users],
    isSameList,
  );
  const [heir, setHeir] = useState<{ id: string; name: string } | null>(null);
  const action = translate(`${texts}.members.actions.transferOwnership`);
  // The page stays once the chat is given away.
  const { isOwner } = useChatPermissions(chatId);
  const transfer = async (userId: string) => {
    try {
      await client.chats.transferOwnership(chatId, userId);
    } catch (error) {
      reportRefusal("[transfer]", error);
    }
  };
  return (
    <SettingsPageBody title={action} description={translate(`${texts}.transfer.description`)}>
      <MemberRows
        loaded={loaded}
        shown={others}
        empty={
          <p className="py-6 text-center text-muted-foreground text-sm">
            {translate(`${texts}.transfer.empty`)}
          </p>
        }
        isPanel
      >
        {(member) => (
          <HeirRow
            member={member}
            action={isOwner ? action : null}
            onChoose={(name) => setHeir({ id: userIdOf(member), name })}
          />
        )}
      </MemberRows>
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
    <div className="flex min-h-14 flex-wrap items-center gap-x-3 gap-y-1 px-[16px] py-2">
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
