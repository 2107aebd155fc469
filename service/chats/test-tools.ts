/*
 * Helps chat tests to set up a chat with members, to name how a call ended and to collect the
 * events it caused. The helpers work through the test service's calls and its engine's log.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import type { CreateChatRequest } from "@proto/ulmera/v1/rpc/chat_pb";
import { chatStream, streamKeyString } from "@/wire/ids";
import { UlmeraError } from "@/wire/ulmera-error";
import { idOf, idText } from "../core/ids";
import { userLog } from "../core/transaction";
import type { TestService, TestUser } from "../testing";

/** What became of a call: "chat/banned", "notFound" and the like, or "done". */
export async function outcomeOf(call: Promise<unknown>): Promise<string> {
  try {
    await call;
    return "done";
  } catch (error) {
    // Other errors go on to the test, so that a bug never passes for a refusal.
    if (!(error instanceof UlmeraError)) throw error;
    // An error without a scope is named by its kind alone.
    return [error.scope, error.kind].filter(Boolean).join("/");
  }
}

/** A chat whose members were invited by its owner. */
export async function makeCommunity(
  service: TestService,
  owner: TestUser,
  members: readonly TestUser[] = [],
  fields: Partial<Pick<CreateChatRequest, "kind" | "title" | "handle" | "joinPolicy">> = {},
): Promise<Chat> {
  const request = { kind: ChatKind.GROUP, title: "Launch", ...fields };
  const { chat } = await service.as(owner).chat.createChat(request);
  if (!chat) throw new Error("no chat was made");
  // One member after another: the owner's invite must exist before its id can be accepted. The
  // chat returned is the answer from its creation, before anybody joined.
  for (const member of members) {
    const request = { chatId: chat.id, userId: idOf(member.id) };
    const { invite } = await service.as(owner).invite.inviteUser(request);
    await service.as(member).invite.acceptInvite({ inviteId: invite?.id });
  }
  return chat;
}

/** The events that a person got, or a chat's members, while something was done. */
export async function eventsDuring(
  service: TestService,
  whose: TestUser | Chat,
  work: () => Promise<unknown>,
) {
  const log =
    "sessionId" in whose ? userLog(whose.id) : streamKeyString(chatStream(idText(whose.id)));
  // Noted before the work starts, so that events from the test's setup are left out.
  const before = service.engine.log.head(log);
  await work();
  return service.engine.log
    .read(log, before, 1000)
    .flatMap(({ event }) => event.kind.value?.kind ?? []);
}
