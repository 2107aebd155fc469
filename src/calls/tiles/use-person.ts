/*
 * Answers what a tile needs to know about one person in a call: name and kind, whether they
 * moderate, what they play and which roles they have. Each hook reads the client's stores and
 * combines them anew when they change. The hooks for moderators and roles start from the active
 * call session, while usePerson also takes attributes from the media server.
 */
import type { Activity } from "@proto/ulmera/v1/domain/activity_pb";
import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import { activeCallSessionStore } from "@/derived/calls/call-session";
import { isCallModerator } from "@/derived/calls/moderation";
import { communityIdOf } from "@/derived/chats/permissions";
import { sortedRolesOf } from "@/derived/chats/roles";
import { playingOf } from "@/derived/people/now-playing";
import { isSameList } from "@/lib/same";
import { useDerived, useRow, useValue } from "@/lib/store/hooks";
import type { MediaParticipant } from "@/media/media-room";
import { useAttribute } from "@/media/use-media-room";
import { CallAttribute } from "@/schema/call-media";
import { isUuid, uuidToString } from "@/schema/ids";

/** Who somebody in the call is: guests are known by what the media server says of them. */
export function usePerson(participant: MediaParticipant) {
  const { identity } = participant;
  // The identity in the media room is also the key of the users store; a guest may have no row
  // there.
  const user = useRow(ulmera().stores.users, identity);
  const attributeName = useAttribute(participant, CallAttribute.name);
  const guestMark = useAttribute(participant, CallAttribute.guest);
  const serverName = useValue(participant.name);
  // Empty strings are passed over as well as missing values. Without a display name, the attribute
  // comes before the handle.
  const name = user?.displayName || attributeName || user?.handle || serverName || identity || "U";
  // The guest mark counts only while there is no user row; a known user is judged by kind alone.
  return {
    user,
    name: name.trim(),
    isGuest: user ? user.kind === UserKind.GUEST : guestMark === "1",
    isBot: user?.kind === UserKind.BOT,
  };
}

/** May give and take others' rights in the call. */
export const useIsModerator = (userId: string): boolean =>
  useDerived(() => {
    const { callParticipants } = ulmera().stores;
    // A guest has no session, and knows of no other call.
    const callId = activeCallSessionStore.get()?.callId ?? [...callParticipants.keys()][0];
    // Without a call the lookup finds no roster, and the check gets undefined.
    const roster = callParticipants.get(callId ?? "");
    return isCallModerator(roster?.find((entry) => isUuid(entry.userId, userId)));
  }, [userId]);

export const useGame = (userId: string): Activity | undefined =>
  useDerived(
    () => playingOf(ulmera().stores.presence.get(userId)?.activities ?? [])?.main,
    [userId],
  );

const shownRoles = 5;

/** The roles that somebody has in the chat of the call. */
export const useRoles = (userId: string): readonly ChatRole[] =>
  useDerived(
    () => {
      const { chats, chatRoles, participants } = ulmera().stores;
      const chatId = activeCallSessionStore.get()?.chatId;
      // A chat within a community takes its members and roles from there, so both lookups must use
      // this same id.
      const ruledId = chatId ? (communityIdOf(chats.get(chatId)) ?? chatId) : "";
      const member = participants.get(ruledId)?.find((each) => isUuid(each.userId, userId));
      // An id that can't be written as a string is dropped.
      const roleIds = (member?.roleIds ?? []).flatMap((id) => uuidToString(id) ?? []);
      // This builds a new list each time, hence the comparison by content passed to useDerived
      // below.
      return sortedRolesOf(roleIds, chatRoles.get(ruledId) ?? [], shownRoles);
    },
    [userId],
    isSameList,
  );
