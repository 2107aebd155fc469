import type { Invite } from "@proto/ulmera/v1/domain/invite_pb";
import { uuidToString } from "@/schema/ids";

type Invites = { values(): Iterable<Invite> };

const ofChat = (invites: Invites, kind: "chatLink" | "chatJoinRequest", chatId: string | null) =>
  [...invites.values()].filter(
    (invite) =>
      chatId !== null &&
      invite.kind.case === kind &&
      uuidToString(invite.kind.value.chatId) === chatId,
  );

/** Who asks to be let into the chat. */
export const joinRequestsOf = (invites: Invites, chatId: string | null): readonly Invite[] =>
  ofChat(invites, "chatJoinRequest", chatId);

/** The links by which anybody can join the chat. */
export const joinLinksOf = (invites: Invites, chatId: string): readonly Invite[] =>
  ofChat(invites, "chatLink", chatId);
