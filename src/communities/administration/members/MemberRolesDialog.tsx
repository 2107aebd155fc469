/*
 * Shows a switch for each role of the chat and sends the member's whole list of roles at every
 * toggle. A switch looks at the pending changes first and at the stored participant second, so it
 * moves at once and falls back to the store when the call ends, accepted or refused. A role that
 * is still being changed, or that mayGiveRole denies, can't be switched.
 */
import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useChatPermissions } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { SwitchRow } from "@/ui/controls/SettingRow";
import {
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { SettingsRows } from "@/widgets/settings-shell/SettingsBlock";
import { reportRefusal } from "../report-refusal";
import { mayGiveRole } from "../roles/may-give-role";
import { RoleName } from "../roles/RoleName";
import { roleIdsAfter, roleIdsOf, userIdOf } from "./member-names";

const texts = "ulmera.settings.peer.memberRoles";
const idOf = ({ id }: ChatRole) => uuidToString(id) ?? "";

type Props = { chatId: string; userId: string; memberName: string; onClose: () => void };

/** Gives one member roles and takes them back. */
export function MemberRolesDialog({ chatId, userId, memberName, onClose }: Props) {
  const translate = useTranslate();
  const client = ulmera();
  const permissions = useChatPermissions(chatId);
  const members = useRow(client.stores.participants, chatId);
  const member = members?.find((one) => userIdOf(one) === userId);
  const stored = member ? roleIdsOf(member) : [];
  /** What was switched and isn't confirmed yet. */
  const [running, setRunning] = useState<ReadonlyMap<string, boolean>>(new Map());
  // A pending false has to win over a stored role, hence ?? and not ||: with a stored and a
  // pending as false, the switch is off.
  const has = (roleId: string) => running.get(roleId) ?? stored.includes(roleId);

  const toggle = async (roleId: string, isOn: boolean) => {
    // The call replaces the full list, and without the participant nobody knows which roles to
    // keep.
    if (!member) return;
    // Other pending switches go along: with a stored, b still pending and c switched on now, a, b
    // and c are sent. Sending only a and c would take b back.
    const next = new Map(running).set(roleId, isOn);
    setRunning(next);
    try {
      await client.chats.assignRoles(chatId, userId, roleIdsAfter(member, permissions.roles, next));
    } catch (error) {
      // Not thrown on, so the pending entry below is removed after a refusal too.
      reportRefusal("[MemberRoles] toggle", error, "change");
    }
    // Starts from the current map, not from next: another role may have been switched during the
    // wait, and its entry must stay.
    setRunning((current) => new Map([...current].filter(([id]) => id !== roleId)));
  };
  return (
    <ResponsiveDialog open onOpenChange={onClose}>
      <ResponsiveDialogContent className="sm:max-w-sm">
        <DialogHeader>
          <DialogTitle>{translate(`${texts}.title`)}</DialogTitle>
          <DialogDescription>{memberName}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          {permissions.roles.length === 0 ? (
            <p className="py-4 text-center text-muted-foreground text-sm">
              {translate(`${texts}.empty`)}
            </p>
          ) : (
            <SettingsRows>
              {permissions.roles.map((role) => (
                <SwitchRow
                  key={idOf(role)}
                  label={<RoleName role={role} />}
                  checked={has(idOf(role))}
                  disabled={running.has(idOf(role)) || !mayGiveRole(permissions, role)}
                  onCheckedChange={(isOn) => void toggle(idOf(role), isOn)}
                />
              ))}
            </SettingsRows>
          )}
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{translate(`${texts}.done`)}</Button>
        </DialogFooter>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
