import { idOf } from "../../core/ids";
import type { Person } from "../cast";
import type { Talk } from "../talk";

/** Invites people into a chat, and lets them accept at once. */
export async function bringIn(talk: Talk, host: Person, ...people: readonly Person[]) {
  for (const { id, call } of people) {
    const request = { chatId: talk.chatId, userId: idOf(id) };
    const { invite } = await host.call.invite.inviteUser(request);
    await call.invite.acceptInvite({ inviteId: invite?.id });
  }
}
