/*
 * Draws the head of a chat's info panel: avatar, name, custom status and a line beneath. If the
 * other user of a direct chat is found in the store, that user's row supplies these parts;
 * otherwise the chat's own avatar, title and member count stand in. The texts are derived from the
 * stores, so they can change while the panel stays open.
 */
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { memberPages } from "@/derived/chats/participants";
import { communityIdOf } from "@/derived/chats/permissions";
import { useTranslate } from "@/i18n/i18n";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import { minuteClock } from "@/lib/store/minute-clock";
import { uuidToString } from "@/schema/ids";
import { chatTitleWith, dmPeerId } from "@/text/chat-names";
import { activeCustomStatus, lastSeenText } from "@/text/presence";
import { cn } from "@/ui/cn";
import { emojiFont } from "@/ui/emoji/emoji-font";
import { ChatAvatar } from "@/ui/peer/ChatAvatar";
import { DisplayName } from "@/ui/peer/DisplayName";
import { UserAvatar } from "@/ui/peer/UserAvatar";
import { VerifiedBadge } from "@/ui/peer/VerifiedBadge";

/** Who or what the chat is. */
export function InfoHero({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const { stores } = ulmera();
  const peerId = dmPeerId(chat, useValue(stores.selfId));
  const peer = useRow(stores.users, peerId);
  // Whether a custom status is still active depends on the time passed in. Reading the clock
  // inside the derivation lets a status run out without any change to the user.
  const status = useDerived(() => activeCustomStatus(peer, minuteClock.get()), [peer]);
  const title = chatTitleWith(chat, peer);
  return (
    <div className="flex flex-col items-center px-4 pt-1 pb-4 text-center">
      <span className="flex *:rounded-[32%] [&_[data-slot=avatar]]:rounded-[32%]">
        {peer ? (
          <UserAvatar user={peer} size="2xl" openProfile={!peer.deleted} />
        ) : (
          <ChatAvatar chat={chat} title={title} size="2xl" />
        )}
      </span>
      <h3 className="mt-3 flex max-w-full items-center gap-1.5 font-bold font-title text-xl leading-7 tracking-tight">
        {peer ? (
          <DisplayName user={peer} badgeSize="md" />
        ) : (
          <span className="truncate">{title}</span>
        )}
        {!peer && chat.verified && (
          <VerifiedBadge size="md" title={translate("ulmera.common.verifiedChat")} />
        )}
        {status?.emoji && <span className={`${emojiFont} text-lg`}>{status.emoji}</span>}
      </h3>
      {peer ? <PeerPresence peer={peer} /> : <MemberCount chat={chat} />}
      {status?.text && <p className="text-muted-foreground">{status.text}</p>}
    </div>
  );
}

function PeerPresence({ peer }: { peer: User }) {
  // Without a presence row the optional chain below yields undefined, so the text takes the muted
  // colour, as for somebody offline.
  const presence = useRow(ulmera().stores.presence, uuidToString(peer.id));
  const text = useDerived(() => lastSeenText(presence), [presence]);
  return (
    <p className={cn(presence?.isOnline ? "font-medium text-accent" : "text-muted-foreground")}>
      {text}
    </p>
  );
}

/** How many are in the chat: the service's count, else what is known of them. */
function MemberCount({ chat }: { chat: Chat }) {
  const translate = useTranslate();
  const client = ulmera();
  const { participantsCount, participants } = client.stores;
  const chatId = uuidToString(chat.id) ?? "";
  // With no total from the service, 50 members loaded and a cursor left, this gives the
  // "membersMore" text with 50. Without the cursor it gives the plain "members" text.
  const text = useDerived(() => {
    const total = participantsCount.get(chatId) ?? 0;
    if (total > 0) return translate("ulmera.right.info.members", { count: total });
    // The total is looked up by the chat's own id, but the loaded list by its community's. The two
    // keys can differ, as in a topic.
    const listId = communityIdOf(chat) ?? "";
    const count = participants.get(listId)?.length ?? 0;
    // Somebody is in every chat: it isn't known yet, or to whoever only looks at the chat.
    if (count === 0) return "\u00a0";
    // A remaining cursor means that there are further pages, so the number is only a lower bound.
    const hasMore = !!memberPages(client).get(listId)?.cursor;
    return translate(`ulmera.right.info.${hasMore ? "membersMore" : "members"}`, { count });
  }, [chat, chatId, client, translate]);
  // Hooks must run in the same order on every render, so this early return has to stay below them.
  if (chat.kind === ChatKind.SAVED) return null;
  return <p className="text-muted-foreground">{text}</p>;
}
