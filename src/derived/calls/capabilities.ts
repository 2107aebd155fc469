/*
 * Works out what the user may do in a call from two sources. Rights inside the call come from the
 * user's own roster entry, while room settings and sharing come from the chat's permissions.
 * Moderating may come from either. Without a roster entry every answer is false.
 */
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { useMemo } from "react";
import type { Maybe } from "@/text/records";
import { useChatPermissions } from "../chats/permissions";
import { hasCallGrant, useCallModeration } from "./moderation";

/** Which controls the user gets in a call. */
export type CallCapabilities = {
  readonly canSpeak: boolean;
  readonly canVideo: boolean;
  readonly canShareScreen: boolean;
  readonly canUseSounds: boolean;
  readonly canReact: boolean;
  readonly canRaiseHand: boolean;
  /**
   * Needs the user in the roster as well, although the moderation hook can say yes for a chat
   * moderator who hasn't joined.
   */
  readonly canModerate: boolean;
  readonly canRoomSettings: boolean;
  readonly canShareCall: boolean;
};

/** None for somebody who isn't in the call, whatever the chat allows. */
export function useCallCapabilities(
  callId: Maybe<string>,
  chatId: Maybe<string>,
): CallCapabilities {
  const { me, canModerate } = useCallModeration(callId, chatId);
  const { can } = useChatPermissions(chatId);
  // Keeps the same object until one of the three inputs changes, so that components can compare it
  // by reference.
  return useMemo(() => {
    const may = (grant: CallGrant) => hasCallGrant(me, grant);
    const mayInChat = (right: ChatPermission) => me !== undefined && can(right);
    return {
      canSpeak: may(CallGrant.SPEAK),
      canVideo: may(CallGrant.VIDEO),
      canShareScreen: may(CallGrant.SHARE_SCREEN),
      canUseSounds: may(CallGrant.USE_SOUNDS),
      canReact: may(CallGrant.SEND_REACTIONS),
      canRaiseHand: may(CallGrant.RAISE_HAND),
      canModerate: me !== undefined && canModerate,
      canRoomSettings: mayInChat(ChatPermission.MODERATE_CALL),
      canShareCall: mayInChat(ChatPermission.MANAGE_INVITES),
    };
  }, [me, canModerate, can]);
}
