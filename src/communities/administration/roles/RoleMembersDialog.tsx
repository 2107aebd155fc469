/*
 * Lists the chat's members with a switch each, which gives them the role or takes it back. The
 * members are loaded by the caller and filtered here by the search text. A switch shows what the
 * member's own role ids say, not a local state: flipping it calls change, and it turns once the
 * member's data does. Members who are being changed have their switch disabled meanwhile.
 */
import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { holdsSought } from "@/text/holds-sought";
import { userLabel } from "@/text/names";
import { SearchInput } from "@/ui/controls/SearchInput";
import { Switch } from "@/ui/controls/Switch";
import { DialogBody, DialogHeader, DialogTitle } from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { MemberRows } from "../members/MemberRows";
import { roleIdsOf, userIdOf } from "../members/member-names";
import type { LoadedMembers } from "../members/use-members";
import { reportRefusal } from "../report-refusal";
import { RoleDot } from "./RoleName";
import { useRoleHolders } from "./use-role-holders";

const texts = "ulmera.settings.peer.roles";

type Props = {
  chatId: string;
  role: ChatRole;
  /**
   * Owned by the caller, who uses the same hook result for as long as its page is there; closing
   * this dialog doesn't discard it.
   */
  loaded: LoadedMembers;
  onClose: () => void;
};

/** Gives one role to members and takes it back. */
export function RoleMembersDialog({ chatId, role, loaded, onClose }: Props) {
  const translate = useTranslate();
  const { users } = ulmera().stores;
  const [query, setQuery] = useState("");
  // A refusal is told with the text for failed changes of settings, not the default one for
  // actions.
  const { busyIds, change } = useRoleHolders(chatId, (error) =>
    reportRefusal("[RoleMembers] toggle", error, "change"),
  );
  const { members } = loaded;
  const roleId = uuidToString(role.id) ?? "";
  // Spaces around the text don't count, so a query of mere spaces seeks the same as an empty one.
  const wanted = query.trim();
  // Seeks among the members loaded so far, by the label that is shown for them. An equal result
  // keeps the former list, which spares the rows a redraw.
  const shown = useDerived(
    () => members.filter((member) => holdsSought(userLabel(users.get(userIdOf(member))), wanted)),
    [members, users, wanted],
    isSameList,
  );
  return (
    <ResponsiveDialog open onOpenChange={onClose}>
      <ResponsiveDialogContent fullscreen aria-describedby={undefined} className="sm:max-w-sm">
        <DialogHeader>
          <DialogTitle>
            <RoleDot color={role.color} className="mr-2.5" />
            {translate(`${texts}.membersTitle`, { name: role.name })}
          </DialogTitle>
        </DialogHeader>
        <SearchInput
          value={query}
          placeholder={translate(`${texts}.membersSearch`)}
          aria-label={translate(`${texts}.membersSearch`)}
          onChange={({ target }) => setQuery(target.value)}
          className="shrink-0"
        />
        <DialogBody>
          <MemberRows
            loaded={loaded}
            shown={shown}
            empty={
              <p className="py-6 text-center text-muted-foreground text-sm">
                {translate(`${texts}.membersEmpty`)}
              </p>
            }
          >
            {(member) => (
              <HolderSwitch
                userId={userIdOf(member)}
                isOn={roleIdsOf(member).includes(roleId)}
                isBusy={busyIds.includes(userIdOf(member))}
                onChange={(isOn) => void change(member, role, isOn)}
              />
            )}
          </MemberRows>
        </DialogBody>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/**
 * The row knows nothing of roles: its parent says whether the switch is on, and binds member and
 * role into onChange.
 */
type SwitchProps = {
  userId: string;
  isOn: boolean;
  isBusy: boolean;
  onChange: (isOn: boolean) => void;
};

function HolderSwitch({ userId, isOn, isBusy, onChange }: SwitchProps) {
  // Each row looks up its own user, so the parent needs to hand down no more than the id.
  const user = useRow(ulmera().stores.users, userId);
  return (
    <div className="flex h-12 items-center gap-3">
      <UserAvatar user={user} size="sm" />
      <DisplayName user={user} className="flex-1 font-semibold text-sm" />
      <Switch
        aria-label={userLabel(user)}
        checked={isOn}
        disabled={isBusy}
        onCheckedChange={onChange}
      />
    </div>
  );
}
