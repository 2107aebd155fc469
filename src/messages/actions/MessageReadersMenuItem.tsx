/*
 * Shows one item below a message's menu with the number of readers and a few of their faces, and
 * opens the full list when selected. It only reads the readers store: the load is started by the
 * component in MenuContent that renders it, and the item redraws as the state for its message key
 * changes.
 */
import { CheckCheck } from "lucide-react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived, useRow } from "@/lib/store/hooks";
import { Spinner } from "@/ui/controls/Spinner";
import { ContextMenuItem, ContextMenuPanel } from "@/ui/menus/ContextMenu";
import { MenuItemContent } from "@/ui/menus/MenuItemContent";
import { AvatarStack } from "@/ui/peer/AvatarStack";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { type MessageKey, openReadersDialog, readersKey, readersStore } from "./readers";

/**
 * Limits the faces, not the number: five readers give three faces and a count of 5.
 */
const mostFaces = 3;
/**
 * One shared list, so that `userIds` stays the same object between renders while there are no
 * readers. A new empty array each time would make the derived faces start over.
 */
const nobody: readonly string[] = [];

/** Below a message's menu: how many have read it, and the way to their names. */
export function MessageReadersMenuItem({ message }: { message: MessageKey }) {
  const translate = useTranslate();
  const client = ulmera();
  const readers = useRow(readersStore(client), readersKey(message));
  const userIds = readers?.status === "ready" ? readers.userIds : nobody;
  const faces = useDerived(
    () => userIds.slice(0, mostFaces).map((id) => client.stores.users.get(id)),
    [userIds, client],
    isSameList,
  );
  // Comes after the hooks, which must run on every render.
  if (!readers || readers.status === "unavailable") return null;
  // Also 0 while loading, which disables the item and leaves out the faces.
  const count = userIds.length;
  const text = () => {
    if (readers.status === "loading") {
      return translate("ulmera.middle.bubble.context.readersLoading");
    }
    return count > 0
      ? translate("ulmera.middle.bubble.context.readers", { count })
      : translate("ulmera.middle.bubble.context.readersNone");
  };
  return (
    <ContextMenuPanel>
      <ContextMenuItem disabled={count === 0} onSelect={() => openReadersDialog(message)}>
        <MenuItemContent
          icon={readers.status === "loading" ? <Spinner /> : <CheckCheck />}
          trailing={
            count > 0 && (
              <AvatarStack>
                {faces.map((user, index) => (
                  <UserAvatar key={userIds[index]} user={user} size="xs" />
                ))}
              </AvatarStack>
            )
          }
        >
          {text()}
        </MenuItemContent>
      </ContextMenuItem>
    </ContextMenuPanel>
  );
}
