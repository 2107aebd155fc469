/*
 * Lists the users in the blocks store, each with a button that unblocks them. The list is derived
 * from the store and isn't touched by the click itself, so a row goes away when its block leaves
 * the store. Each row looks up its own user record by id.
 */
import { useId, useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { Button } from "@/ui/controls/Button";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { SettingsBlock, SettingsList } from "@/widgets/settings-shell/SettingsBlock";

/** Whom the user doesn't want to hear from. */
export function BlockedUsersSection() {
  const translate = useTranslate();
  const { stores, users } = ulmera();
  // A block whose id gives no string adds an empty array and so no row; every remaining id can
  // serve as a key.
  const blockedIds = useDerived(
    () => [...stores.blocks.values()].flatMap((block) => uuidToString(block.blockedUserId) ?? []),
    [stores],
    isSameList,
  );
  const [busyId, setBusyId] = useState<string | null>(null);
  const unblock = async (userId: string) => {
    // One request at a time for the whole list: while the first user is being unblocked, a click
    // on the second does nothing, though only the first button is disabled.
    if (busyId !== null) return;
    setBusyId(userId);
    // Who couldn't be unblocked is still in the list.
    await users.unblock(userId).catch(() => {});
    // Also reached after a failure, since the catch above swallows it; otherwise busyId would stay
    // set and block every later click.
    setBusyId(null);
  };
  return (
    <SettingsBlock
      title={translate("ulmera.settings.privacy.blocked.title")}
      description={translate("ulmera.settings.privacy.blocked.description")}
    >
      {blockedIds.length === 0 ? (
        <p className="text-muted-foreground text-sm">
          {translate("ulmera.settings.privacy.blocked.empty")}
        </p>
      ) : (
        <SettingsList>
          {blockedIds.map((userId) => (
            <BlockedUser
              key={userId}
              userId={userId}
              isBusy={userId === busyId}
              onUnblock={() => void unblock(userId)}
            />
          ))}
        </SettingsList>
      )}
    </SettingsBlock>
  );
}

type Props = { userId: string; isBusy: boolean; onUnblock: () => void };

function BlockedUser({ userId, isBusy, onUnblock }: Props) {
  const translate = useTranslate();
  // The record may be missing. The row is drawn all the same, without a handle, and unblocking
  // still works because it needs only the id.
  const user = useRow(ulmera().stores.users, userId);
  // All the buttons read the same, so each is described by the name beside it for screen readers.
  const nameId = useId();
  return (
    <li className="flex items-center gap-3 py-2.5">
      <UserAvatar user={user} size="sm" openProfile />
      <div id={nameId} className="min-w-0 flex-1">
        <DisplayName user={user} className="font-semibold" />
        {user?.handle && (
          <p className="truncate text-muted-foreground text-xs">{`@${user.handle}`}</p>
        )}
      </div>
      <Button
        variant="outline"
        size="sm"
        disabled={isBusy}
        aria-describedby={nameId}
        onClick={onUnblock}
      >
        {translate("ulmera.settings.privacy.blocked.unblock")}
      </Button>
    </li>
  );
}
