/*
 * Lists the members of a chat with a search and a count, and holds the dialogs for adding people,
 * roles and a new owner. useMembers delivers what is loaded, searchMembers narrows it down, and
 * the rows get callbacks that either set state to open a dialog or ask and then call the service.
 * After a kick, a ban or a visit to the roles dialog, the list is fetched again if it is still
 * short.
 */
import { type ChatParticipant, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { UserPlus, Users } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { reloadParticipants } from "@/derived/chats/participants";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { Button } from "@/ui/controls/Button";
import { EmptyState } from "@/ui/controls/EmptyState";
import { SearchInput } from "@/ui/controls/SearchInput";
import { AlertQuestion } from "../AlertQuestion";
import { reportRefusal } from "../report-refusal";
import { AddMembersDialog } from "./AddMembersDialog";
import { MemberRolesDialog } from "./MemberRolesDialog";
import { MemberRows } from "./MemberRows";
import { memberName, searchMembers, userIdOf } from "./member-names";
import { PeerMemberRow } from "./PeerMemberRow";
import { reportMembers, useMembers } from "./use-members";

const texts = "ulmera.settings.peer.members";
/** So many come at once. */
const firstPage = 100;

type Props = { chatId: string; isBroadcast: boolean };

/** Who is in the chat, and what can be done about them. */
export function PeerMembers({ chatId, isBroadcast }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const { users } = client.stores;
  const permissions = useChatPermissions(chatId);
  const [query, setQuery] = useState("");
  // The search looks only through loaded members, so all of them are wanted as soon as something
  // other than blanks is typed.
  const loaded = useMembers(chatId, query.trim() !== "");
  const { members } = loaded;
  // With 250 counted, 100 loaded and no query, the heading says 250; with a query it says how many
  // match. While no count is stored, 0 is never above the number shown, so that number is used.
  const total = useRow(client.stores.participantsCount, chatId) ?? 0;
  const [isAdding, setAdding] = useState(false);
  // The participant as it was when the menu was used. The dialog takes only the id and the name
  // from it and reads the current roles from the store itself.
  const [rolesOf, setRolesOf] = useState<ChatParticipant | null>(null);
  const [heir, setHeir] = useState<ChatParticipant | null>(null);
  // Names and handles come from the users store, so it belongs to the dependencies beside the
  // members and the query.
  const shown = useDerived(
    () => searchMembers(members, users, query),
    [members, users, query],
    isSameList,
  );

  // Not all of them are listed yet.
  const isAll = query.trim() === "" && total > shown.length;
  const nameOf = (member: ChatParticipant) => memberName(member, users.get(userIdOf(member)));
  // Exactly 100 loaded members are still fetched again; from 101 on this does nothing.
  const reload = () => {
    // The list begins anew: further down, the place in it would be lost.
    if (members.length > firstPage) return;
    reloadParticipants(client, chatId).catch(reportMembers("listParticipants"));
  };
  // Takes the action first, so that each menu entry gets a handler of its own. The action is part
  // of the text key and also the name of the client's method, so all three must agree.
  const expel = (action: "kick" | "ban") => (member: ChatParticipant) => {
    const question = translate(`${texts}.${action}Confirm`, { name: nameOf(member) });
    if (!window.confirm(question)) return;
    // The refusal is the second argument of then, so it is reported without a reload.
    client.chats[action](chatId, userIdOf(member)).then(reload, (error) =>
      reportRefusal(`[PeerMembers] ${action}`, error),
    );
  };
  return (
    <div className="flex flex-col gap-3">
      <header className="flex items-center justify-between gap-4">
        <h3 className="font-semibold text-sm">
          {translate(`${texts}.count`, { count: isAll ? total : shown.length })}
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
      <MemberRows
        loaded={loaded}
        shown={shown}
        empty={<EmptyState icon={<Users />} title={translate(`${texts}.empty`)} />}
        isPanel
      >
        {(member) => (
          <PeerMemberRow
            member={member}
            chatId={chatId}
            permissions={permissions}
            canRoles={permissions.can(ChatPermission.MANAGE_ROLES) && !isBroadcast}
            onRolesOpen={setRolesOf}
            onKick={expel("kick")}
            onBan={expel("ban")}
            onTransfer={setHeir}
          />
        )}
      </MemberRows>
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
            // Both the button and any other way of closing come through here, and the list is
            // fetched again even if no role was changed.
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
            // Uses the heir of the render that showed the question, so clearing the state in
            // onClose can't change whom the call names.
            onConfirm: () => {
              client.chats
                .transferOwnership(chatId, userIdOf(heir))
                .catch((error) => reportRefusal("[PeerMembers] transferOwnership", error));
            },
          }
        }
        onClose={() => setHeir(null)}
      />
    </div>
  );
}
