/*
 * Shows the user and their contacts as one list that can be filtered, drawing rows through a
 * virtual list. The people come from the stores and the query from the navigation state, so both
 * the list and its filter follow changes made elsewhere. The menu of a row can remove a contact
 * after a confirmation. A click on a row opens the person and then calls for the chat list.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { UserMinus, Users } from "lucide-react";
import { useCallback, useState } from "react";
import { ulmera } from "@/client/current-client";
import { contactsByName } from "@/derived/people/contacts";
import { usePresenceOf } from "@/derived/people/use-presence-of";
import { translate, useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { uuidToString } from "@/schema/ids";
import { openUser } from "@/shell/links/open-user";
import { navigationState, showChatList } from "@/shell/navigation/navigation-state";
import { displayName, isNamedBy } from "@/text/names";
import { cn } from "@/ui/cn";
import { EmptyState } from "@/ui/controls/EmptyState";
import { focusRing } from "@/ui/controls/styles";
import { useConfirm } from "@/ui/overlays/ConfirmProvider";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { ListMenu, type MenuOfRow } from "@/widgets/ListMenu";
import { VirtualRows } from "@/widgets/VirtualRows";

/** Takes a person out of the contacts, once the user is sure. */
function contactMenu(userId: string, confirm: ReturnType<typeof useConfirm>): MenuOfRow | null {
  const { stores, users } = ulmera();
  // The user's own entry stands in the list too, but it isn't a contact that could be removed, so
  // it offers no menu.
  if (userId === stores.selfId.get()) return null;
  const name = displayName(stores.users.get(userId));
  const label = translate("ulmera.left.contacts.deleteContact");
  // The request goes out only after the confirmation has been answered with yes. The list isn't
  // touched here: it is drawn from the stores, so the row goes when they change.
  const remove = async () => {
    const isSure = await confirm({
      title: translate("ulmera.left.contacts.confirmDelete.title"),
      description: translate("ulmera.left.contacts.confirmDelete.description", { name }),
      confirmLabel: label,
    });
    // When it fails the person stays in the list.
    if (isSure) await users.removeContact(userId).catch(() => {});
  };
  // The menu doesn't wait for the removal. Failures of the request are caught inside remove, so
  // dropping its promise here loses none of them.
  const onSelect = () => void remove();
  const item = { kind: "action", label, icon: <UserMinus />, destructive: true, onSelect } as const;
  return { title: name, items: [item] };
}

/** The people that the user has kept, after themselves. */
export function ContactsList({ isMinimized }: { isMinimized: boolean }) {
  const t = useTranslate();
  const confirm = useConfirm();
  const { stores } = ulmera();
  const me = useRow(stores.users, useValue(stores.selfId));
  const contacts = useValue(contactsByName(ulmera()));
  const query = useDerived(() => navigationState.get().searchQuery, []);
  // Kept the same between renders as long as confirm is, so the menu doesn't get a new function
  // with each letter of the query.
  const menuOf = useCallback((userId: string) => contactMenu(userId, confirm), [confirm]);
  // The virtual rows need the element around the list, which exists only after the first drawing.
  // It is held as state and not as a ref because its arrival has to cause another render: the
  // first pass draws an empty div, the next one the rows.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // The user comes first if their row is known, and is filtered like everybody else. When nobody
  // matches, the empty state replaces the whole list, also if there are contacts that the query
  // leaves out.
  const people = (me ? [me, ...contacts] : contacts).filter((user) => isNamedBy(user, query));
  if (people.length === 0) {
    return (
      <EmptyState
        icon={<Users />}
        title={t("ulmera.left.contacts.noContacts")}
        className="m-auto"
      />
    );
  }
  return (
    <ListMenu menuOf={menuOf} className="min-h-0 flex-1 overflow-y-auto px-2 pt-0.5 pb-20">
      <div ref={(list) => setScroller(list?.parentElement ?? null)}>
        {scroller && (
          <VirtualRows
            scroller={scroller}
            count={people.length}
            keyOf={(index) => uuidToString(people[index]?.id) ?? index}
            overscan={10}
          >
            {(index) => {
              // Rows are given by index alone, so the person is looked up here, and an index
              // without a person draws nothing. The comparison with me works by identity, since
              // people holds that very object.
              const user = people[index];
              return (
                user && <ContactRow user={user} isSelf={user === me} isMinimized={isMinimized} />
              );
            }}
          </VirtualRows>
        )}
      </div>
    </ListMenu>
  );
}

type RowProps = { user: User; isSelf: boolean; isMinimized: boolean };

function ContactRow({ user, isSelf, isMinimized }: RowProps) {
  const t = useTranslate();
  const userId = uuidToString(user.id) ?? "";
  // Asked for by the row itself, so it concerns the people whose rows are drawn and not the whole
  // list.
  usePresenceOf([userId]);
  const open = () => {
    openUser(userId);
    showChatList();
  };
  // Part of a translation key, used only for people without a handle. A handle wins, also for the
  // user: their row then says "Saved messages" in their language, with the handle below.
  const isWhat = isSelf ? "savedMessages" : "contact";
  return (
    <div
      data-left-peer-key={userId}
      className="flex h-13 items-center gap-3 rounded-lg px-2 hover:bg-tint-hover"
    >
      <UserAvatar user={user} size="sm" showPresence openProfile />
      <button
        type="button"
        onClick={open}
        className={cn(
          "flex h-full min-w-0 flex-1 flex-col justify-center rounded-md text-left",
          focusRing,
          isMinimized && "opacity-0",
        )}
      >
        {isSelf ? (
          <span className="truncate font-semibold">{t("ulmera.left.contacts.savedMessages")}</span>
        ) : (
          <DisplayName user={user} className="font-semibold" />
        )}
        <span className="truncate text-muted-foreground text-xs">
          {user.handle ? `@${user.handle}` : t(`ulmera.left.contacts.${isWhat}`)}
        </span>
      </button>
    </div>
  );
}
