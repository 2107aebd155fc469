/*
 * Makes links to a chat or to its call room, and lets people use or preview them. A link is stored
 * as an invite with a random secret; using or previewing finds it by that secret through
 * requireLink, which also refuses expired ones. Using a chat link joins the caller at once or,
 * under the REQUEST policy, leaves a join request. Each use that counts stores the link anew and
 * tells the managers.
 */
import { randomBytes } from "node:crypto";
import { create } from "@bufbuild/protobuf";
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { ChatPermission, JoinPolicy } from "@proto/ulmera/v1/domain/chat_pb";
import { InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import { JoinMethod } from "@proto/ulmera/v1/domain/timeline_pb";
import type { InviteService } from "@proto/ulmera/v1/rpc/invite_pb";
import { grantsOf } from "../calls/calls";
import { requireChat, requireCommunity, requireMember, requireRight } from "../chats/access";
import { join, requireOutside } from "../chats/joining";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { callRefused, invalid, refuse } from "../core/refusals";
import { textOf } from "../core/texts";
import { picturesOf } from "../people/found";
import { requireLink } from "./find-link";
import { findJoinRequest, requestToJoin, requirePolicy } from "./invitations";
import { forManagers } from "./settle";

const MESSAGE = 1000;
/** 22 letters, digits, "-" and "_". */
const newSecret = () => randomBytes(16).toString("base64url");

/** Links that let in whoever has them. */
export const linkMethods: Handlers<typeof InviteService> = {
  createChatLink({ tx, me }, { chatId, expiresAtMs, usageLimit, message }) {
    const chat = requireCommunity(tx, idText(chatId), me);
    requireRight(tx, chat, me, ChatPermission.MANAGE_INVITES);
    requirePolicy(chat, JoinPolicy.OPEN, JoinPolicy.REQUEST);
    // Zero is allowed for both and means no expiry and no limit, as the later checks apply only
    // above zero.
    if (expiresAtMs < 0 || usageLimit < 0) throw invalid("a link can't end before it begins");
    const value = { chatId: chat.id, secret: newSecret(), usageLimit };
    const invite = create(InviteSchema, {
      id: idOf(tx.newId()),
      kind: { case: "chatLink", value },
      expiresAtMs,
      message: textOf(message, MESSAGE),
    });
    tx.tables.invites.put(invite);
    tx.toChat(idText(chat.id), { case: "inviteUpserted", value: { invite } }, forManagers);
    return { invite };
  },

  createCallLink({ tx, me }, { chatId, expiresAtMs, extraGuestGrants }) {
    const chat = requireMember(tx, idText(chatId), me);
    requireRight(tx, chat, me, ChatPermission.MANAGE_INVITES);
    if (!chat.callId) throw callRefused("the chat has no call room");
    const mine = grantsOf(tx, chat, me);
    // The first grant asked for that the caller doesn't hold; the refusal names it.
    const required = extraGuestGrants.find((grant) => !mine.includes(grant));
    if (required) throw refuse("call", "permissionDenied", { required });
    // SPEAK and VIDEO are part of every call link, and the set drops repeats: asking for VIDEO
    // alone gives SPEAK and VIDEO.
    const guestGrants = [...new Set([CallGrant.SPEAK, CallGrant.VIDEO, ...extraGuestGrants])];
    const value = { chatId: chat.id, secret: newSecret(), guestGrants };
    const invite = create(InviteSchema, {
      id: idOf(tx.newId()),
      kind: { case: "callLink", value },
      expiresAtMs,
    });
    tx.tables.invites.put(invite);
    return { invite };
  },

  useChatLink({ tx, me }, { secret }) {
    const link = requireLink(tx, secret);
    // A call link has a secret too and is found as well, but it can't be used to join the chat.
    if (link.kind.case !== "chatLink") throw refuse("invite", "invalid");
    const { chatId, usedCount, usageLimit } = link.kind.value;
    const chat = requireChat(tx, idText(chatId));
    requireOutside(tx, chat, me);
    // Comes before the policy and the limit, so whoever already waits gets the same request back
    // and spends no further use.
    const waiting = findJoinRequest(tx, idText(chatId), me);
    if (waiting) return { outcome: { case: "pending", value: waiting } };
    requirePolicy(chat, JoinPolicy.OPEN, JoinPolicy.REQUEST);
    // With a limit of 1, the first use finds 0 and stores 1; the second finds 1 and is refused.
    if (usageLimit > 0 && usedCount >= usageLimit) throw refuse("invite", "exhausted");
    // Makes a new value instead of changing the one that was read. A use that only leads to a
    // request counts too, whatever the managers answer.
    const value = { ...link.kind.value, usedCount: usedCount + 1 };
    const invite = { ...link, kind: { case: "chatLink", value } as const };
    tx.tables.invites.put(invite);
    tx.toChat(idText(chatId), { case: "inviteUpserted", value: { invite } }, forManagers);
    if (chat.joinPolicy === JoinPolicy.REQUEST) {
      return { outcome: { case: "pending", value: requestToJoin(tx, chat, me, "") } };
    }
    join(tx, chat, me, JoinMethod.LINK);
    return { outcome: { case: "joined", value: chat } };
  },

  previewLink({ tx }, { secret }) {
    const { kind } = requireLink(tx, secret);
    // Checks neither limit nor join policy, so a preview can succeed where using the link would be
    // refused.
    if (kind.case !== "chatLink" && kind.case !== "callLink") throw refuse("invite", "invalid");
    const chat = requireChat(tx, idText(kind.value.chatId));
    const [avatarFile] = picturesOf(tx, [chat]);
    if (kind.case === "callLink") {
      // Counts those in the call now, whereas a chat link's preview counts the chat's
      // participants.
      const participantsInCall = tx.tables.callParticipants.count("call = ?", idText(chat.callId));
      return { kind: { case: "call", value: { chat, participantsInCall } }, avatarFile };
    }
    const participantsCount = tx.tables.participants.count("chat = ?", idText(chat.id));
    return { kind: { case: "chat", value: { chat, participantsCount } }, avatarFile };
  },
};
