import { type ChatParticipant, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { UserPlus, Users } from "lucide-react";
import { useEffect, useState } from "react";
import { ulmera } from "@/client/current-client";
import {
  loadMoreParticipants,
  memberPages,
  reloadParticipants,
} from "@/derived/chats/participants";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { pageLog } from "@/telemetry/page-log";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { SearchInput } from "@/ui/controls/SearchInput";
import { AlertQuestion } from "../AlertQuestion";
import { AddMembersDialog } from "./AddMembersDialog";
import { MemberRolesDialog } from "./MemberRolesDialog";
import { memberName, searchMembers, userIdOf } from "./member-names";
import { PeerMemberRow } from "./PeerMemberRow";

const texts = "ulmera.settings.peer.members";
const nobody: readonly ChatParticipant[] = [];

const report = (action: string) => (error: unknown) =>
  pageLog("web", "error", `[PeerMembers] ${action} failed`, { error: String(error) });

type Props = { chatId: string; isBroadcast: boolean };

/** Who is in the chat, and what can be done about them. */
export function PeerMembers({ chatId, isBroadcast }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const { participants, users } = client.stores;
  const permissions = useChatPermissions(chatId);
  const members = useRow(participants, chatId) ?? nobody;
  const [query, setQuery] = useState("");
  const [isAdding, setAdding] = useState(false);
  const [rolesOf, setRolesOf] = useState<ChatParticipant | null>(null);
  const [heir, setHeir] = useState<ChatParticipant | null>(null);
  const shown = useDerived(
    () => searchMembers(members, users, query),
    [members, users, query],
    isSameList,
  );

  const { cursor = null, loading = false, hasFailed } = useRow(memberPages(client), chatId) ?? {};
  const loadMore = () =>
    void loadMoreParticipants(client, chatId).catch(report("listParticipants"));
  // Whoever is looked for may be on a page that isn't here yet.
  useEffect(() => {
    if (query.trim() === "" || !cursor || loading || hasFailed) return;
    loadMoreParticipants(client, chatId).catch(report("listParticipants"));
  }, [client, chatId, query, cursor, loading, hasFailed]);

  const nameOf = (member: ChatParticipant) => memberName(member, users.get(userIdOf(member)));
  const reload = () => void reloadParticipants(client, chatId).catch(report("listParticipants"));
  const expel = (action: "kick" | "ban") => (member: ChatParticipant) => {
    const question = translate(`${texts}.${action}Confirm`, { name: nameOf(member) });
    if (!window.confirm(question)) return;
    client.chats[action](chatId, userIdOf(member)).then(reload, report(action));
  };
  return (
    <div className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-4">
        <h3 className="font-semibold text-sm">
          {translate(`${texts}.count`, { count: shown.length })}
        </h3>
        <Button onClick={() => setAdding(true)}>
          <UserPlus />
          {translate(`${texts}.add`)}
        </Button>
      </header>
      <SearchInput
        value={query}
        placeholder={translate(`${texts}.search`)}
        aria-label={translate(`${texts}.search`)}
        onChange={({ target }) => setQuery(target.value)}
      />
      {shown.length === 0 && !loading && !hasFailed && (
        <EmptyState icon={<Users />} title={translate(`${texts}.empty`)} />
      )}
      {shown.length > 0 && (
        <ul className="divide-y divide-foreground/7 rounded-2xl bg-tint-rest">
          {shown.map((member) => (
            <PeerMemberRow
              key={userIdOf(member)}
              member={member}
              chatId={chatId}
              permissions={permissions}
              canRoles={permissions.can(ChatPermission.MANAGE_ROLES) && !isBroadcast}
              onRolesOpen={setRolesOf}
              onKick={expel("kick")}
              onBan={expel("ban")}
              onTransfer={setHeir}
            />
          ))}
        </ul>
      )}
      {(cursor || hasFailed || (loading && members.length === 0)) && (
        <Button variant="ghost" loading={loading} onClick={loadMore} className="self-center">
          {translate("ulmera.right.info.loadMore")}
        </Button>
      )}
      <AddMembersDialog
        open={isAdding}
        onOpenChange={setAdding}
        chatId={chatId}
        existingMemberIds={members.map(userIdOf)}
      />
      {rolesOf && (
        <MemberRolesDialog
          chatId={chatId}
          userId={userIdOf(rolesOf)}
          memberName={nameOf(rolesOf)}
          onClose={() => {
            setRolesOf(null);
            reload();
          }}
        />
      )}
      <AlertQuestion
        question={
          heir && {
            title: translate(`${texts}.transferConfirm.title`),
            description: translate(`${texts}.transferConfirm.description`, { name: nameOf(heir) }),
            cancel: translate(`${texts}.transferConfirm.cancel`),
            confirm: translate(`${texts}.transferConfirm.confirm`),
            onConfirm: () => {
              client.chats
                .transferOwnership(chatId, userIdOf(heir))
                .catch(report("transferOwnership"));
            },
          }
        }
        onClose={() => setHeir(null)}
      />
    </div>
  );
}
