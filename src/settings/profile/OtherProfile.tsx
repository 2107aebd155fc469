/*
 * Puts together the card of another person from the stores of users, blocks and chats, so it
 * redraws when one of their rows changes. The card has two sides: a first page with hero, bio,
 * game and list of content, and a page for one content tab. The chosen tab id decides between
 * them, but the tab page also needs a direct chat. Both sides share one footer, in which the
 * person can be written to or added to the contacts.
 */
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { UserPlus } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { useAppModeFeatures } from "@/shell/app-mode";
import { infoTabs } from "@/shell/info-tabs";
import { findDirectChatWith } from "@/shell/links/open-user";
import { chatRefOf } from "@/text/chat-names";
import { userLabel } from "@/text/names";
import { Button } from "@/ui/controls/Button";
import { useHistoryLayer } from "@/ui/history/use-history-layer";
import { useDialogState } from "@/ui/overlays/dialog-context";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { ProfileBioSection } from "@/widgets/profile/ProfileBioSection";
import { ProfileHero } from "@/widgets/profile/ProfileHero";
import { PROFILE_ACTION_BUTTON_CLASS } from "@/widgets/profile/styles";
import { WriteToPersonButton } from "@/widgets/profile/WriteToPersonButton";
import { CompactProfileCard } from "./CompactProfileCard";
import { ContentTabView } from "./ContentTabView";
import { NowPlayingSection } from "./NowPlayingSection";
import { ProfileContentSection } from "./ProfileContentSection";
import { ProfileFooterRow } from "./ProfileFooterRow";
import { ProfilePanel } from "./ProfilePanel";
import { ProfilePicture } from "./ProfilePicture";
import { useAddContact } from "./use-add-contact";

type Props = { userId: string; isOpen: boolean };

/** Another person's card, with what was shared with them. */
export function OtherProfile({ userId, isOpen }: Props) {
  const translate = useTranslate();
  const { stores } = ulmera();
  const { isSheet } = useDialogState();
  const { hasProfileContacts } = useAppModeFeatures();
  const user = useRow(stores.users, userId);
  // Only the presence of a row counts, not what is in it.
  const isBlocked = useRow(stores.blocks, userId) !== undefined;
  const chatId = useDerived(() => findDirectChatWith(userId), [userId]);
  // A block withholds the chat id from this lookup. The list of content and the tab page both hang
  // on chatRef, which is made from this row, so they depend on the block as well.
  const directChat = useRow(stores.chats, isBlocked ? null : chatId);
  const chatRef = chatRefOf(directChat);
  const [openTabId, setOpenTabId] = useState<string | null>(null);
  // Looked up anew on each render, so a tab that leaves infoTabs is undefined here even though its
  // id is still remembered.
  const openTab = useValue(infoTabs).find(({ id }) => id === openTabId);
  const closeTab = () => setOpenTabId(null);
  const label = user ? userLabel(user) : translate("ulmera.profile.title");
  // Both halves can fall away while a tab is open, for instance when the chat's row goes. The card
  // then shows its first page again, while openTabId keeps its value.
  const isTabShown = openTab !== undefined && chatRef !== null;
  // Only a sheet with a tab on show gets a layer of its own, so that going back there leaves the
  // tab and not the whole card. The call has to stay above the early return, since hooks must run
  // on every render.
  useHistoryLayer(isOpen && isSheet && isTabShown, closeTab);

  // Built before the two sides part, so the same actions stand under both. Without a user record
  // there is no footer.
  const footer = user && (
    <PersonActions
      user={user}
      userId={userId}
      label={label}
      isBlocked={isBlocked}
      hasChat={directChat !== undefined}
    />
  );
  if (isTabShown) {
    return (
      <ProfilePanel title={translate(openTab.label)} footer={footer} onBack={closeTab} isBare>
        <ContentTabView key={openTab.id} tab={openTab} {...chatRef} onBack={closeTab} />
      </ProfilePanel>
    );
  }
  // Loading starts with the press and doesn't wait for the tab page to be drawn. The tab is looked
  // up by its id because openTab still belongs to the render before the press. A tab without a
  // load function is simply opened.
  const openContent = (tabId: string) => {
    setOpenTabId(tabId);
    const tab = infoTabs.get().find(({ id }) => id === tabId);
    if (chatRef) tab?.load?.(ulmera(), chatRef.chatId);
  };
  // Where the app mode has no profile contacts, this is false and CompactProfileCard shows the
  // person in the body instead.
  const hero = user && hasProfileContacts && (
    <ProfileHero
      user={user}
      dense={isSheet}
      title={label}
      handle={user.handle}
      avatar={
        <ProfilePicture>
          <UserAvatar user={user} size="2xl" showPresence />
        </ProfilePicture>
      }
    />
  );
  return (
    <ProfilePanel title={label} hero={hero} isLoading={!user} footer={footer}>
      {hasProfileContacts ? (
        <>
          {user?.bio && <ProfileBioSection bio={user.bio} />}
          <NowPlayingSection userId={userId} />
          {chatRef && <ProfileContentSection onOpen={openContent} />}
        </>
      ) : (
        user && <CompactProfileCard user={user} />
      )}
    </ProfilePanel>
  );
}

type ActionsProps = {
  user: User;
  userId: string;
  label: string;
  isBlocked: boolean;
  hasChat: boolean;
};

/** What the user can do about the person. */
function PersonActions({ user, userId, label, isBlocked, hasChat }: ActionsProps) {
  const translate = useTranslate();
  const { hasProfileContacts } = useAppModeFeatures();
  // The button to add somebody goes away when their row appears in this store, not when the call
  // returns.
  const isContact = useRow(ulmera().stores.contacts, userId) !== undefined;
  const { busy, add } = useAddContact(userId);
  // The hint takes the place of both buttons, so a blocked person can be neither added nor written
  // to from here. It comes after the hooks, which must run in either case.
  if (isBlocked) {
    return (
      <p className="py-2 text-center text-muted-foreground">
        {translate("ulmera.peerPreview.person.blockedHint")}
      </p>
    );
  }
  return (
    <ProfileFooterRow>
      {hasProfileContacts && hasChat && !isContact && !user.deleted && (
        <Button
          variant="secondary"
          loading={busy}
          onClick={() => void add()}
          className={PROFILE_ACTION_BUTTON_CLASS}
        >
          <UserPlus />
          {translate("ulmera.left.chatListItem.contextMenu.addContact")}
        </Button>
      )}
      <WriteToPersonButton userId={userId} title={label} disabled={user.deleted} />
    </ProfileFooterRow>
  );
}
