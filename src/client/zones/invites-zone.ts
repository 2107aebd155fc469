import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type Invite, InviteSchema } from "@proto/ulmera/v1/domain/invite_pb";
import type { PreviewLinkResponse } from "@proto/ulmera/v1/rpc/invite_pb";
import { uuidFromString } from "@/schema/ids";
import type { OperationHandle, OperationTelemetry } from "@/telemetry/operations";
import type { RpcClients } from "@/wire/rpc-clients";
import { UlmeraError } from "@/wire/ulmera-error";
import type { SyncEngine } from "../sync/sync-engine";
import type { World } from "../world/world";
import { absorbChat, absorbRecord } from "./answers";
import { expectRecord, type RunOperation, zoneOperations } from "./zone-operation";

/** Ways into chats and calls: links, invitations and requests. */
export class InvitesZone {
  readonly #run: RunOperation;

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["invite"],
    private readonly engine: Pick<SyncEngine, "openChat">,
    telemetry?: OperationTelemetry,
  ) {
    this.#run = zoneOperations("invites", telemetry);
  }

  absorbInvite(invite: Invite | undefined): Invite {
    absorbRecord(this.world.tables.invites, InviteSchema, invite);
    return expectRecord(invite, "invite echo without invite");
  }

  createChatLink(
    chatId: string,
    limits: { usageLimit?: number; expiresAtMs?: number; message?: string } = {},
  ): Promise<Invite> {
    return this.#run("createChatLink", async (options) => {
      const request = {
        ...limits,
        chatId: uuidFromString(chatId),
        expiresAtMs: BigInt(limits.expiresAtMs ?? 0),
      };
      return this.absorbInvite((await this.rpc.createChatLink(request, options)).invite);
    });
  }

  /** A link for people without an account. They may speak and show themselves, and what is added. */
  createCallLink(
    chatId: string,
    rights: { expiresAtMs?: number; extraGuestGrants?: CallGrant[] } = {},
  ): Promise<Invite> {
    return this.#run("createCallLink", async (options) => {
      const request = {
        ...rights,
        chatId: uuidFromString(chatId),
        expiresAtMs: BigInt(rights.expiresAtMs ?? 0),
      };
      return this.absorbInvite((await this.rpc.createCallLink(request, options)).invite);
    });
  }

  inviteUser(chatId: string, userId: string, message?: string): Promise<Invite> {
    return this.#run("inviteUser", async (options) => {
      const request = { chatId: uuidFromString(chatId), userId: uuidFromString(userId), message };
      return this.absorbInvite((await this.rpc.inviteUser(request, options)).invite);
    });
  }

  requestJoin(chatId: string, message?: string): Promise<Invite> {
    return this.#run("requestJoin", async (options) => {
      const request = { chatId: uuidFromString(chatId), message };
      return this.absorbInvite((await this.rpc.requestJoin(request, options)).invite);
    });
  }

  /** The direct chat when it opened at once, else the request that the other person has to accept. */
  requestDm(
    userId: string,
    message?: string,
  ): Promise<{ chatId: string | null; invite: Invite | null }> {
    return this.#run("requestDm", async (options) => {
      const request = { userId: uuidFromString(userId), message };
      const { chat, invite } = await this.rpc.requestDm(request, options);
      if (chat) return { chatId: absorbChat(this.world, chat), invite: null };
      return { chatId: null, invite: invite ? this.absorbInvite(invite) : null };
    });
  }

  /** The chat that the user got into, if any: whoever lets others in gets none. */
  accept(inviteId: string): Promise<string | null> {
    return this.#run("accept", async (options, operation) => {
      const { chat } = await this.rpc
        .acceptInvite({ inviteId: uuidFromString(inviteId) }, options)
        .catch((error) => this.#fail(inviteId, error));
      this.world.dropInvite(inviteId);
      return chat ? this.#enter(chat, operation) : null;
    });
  }

  /** Declines what the user got, and takes back what they sent or manage. */
  decline(inviteId: string): Promise<void> {
    return this.#run("decline", async (options) => {
      await this.rpc
        .declineInvite({ inviteId: uuidFromString(inviteId) }, options)
        .catch((error) => this.#fail(inviteId, error));
      this.world.dropInvite(inviteId);
    });
  }

  /** Either the chat that the user is in now, or the request that waits for approval. */
  useChatLink(secret: string): Promise<{ chatId: string | null; pending: Invite | null }> {
    return this.#run("useChatLink", async (options, operation) => {
      // biome-ignore lint/correctness/useHookAtTopLevel: a method of the service, not of React
      const { outcome } = await this.rpc.useChatLink({ secret }, options);
      if (outcome.case === "joined") {
        return { chatId: await this.#enter(outcome.value, operation), pending: null };
      }
      const pending = outcome.case === "pending" ? this.absorbInvite(outcome.value) : null;
      return { chatId: null, pending };
    });
  }

  previewLink(secret: string): Promise<PreviewLinkResponse> {
    return this.#run("previewLink", async (options) => {
      const answer = await this.rpc.previewLink({ secret }, options);
      if (answer.avatarFile) this.world.storeFiles([answer.avatarFile]);
      return answer;
    });
  }

  /** Forgets an invite that the service no longer knows: nothing can be done with it any more. */
  forgetIfGone(inviteId: string, cause: unknown): UlmeraError {
    const error = UlmeraError.from(cause);
    if (error.isInviteGone) this.world.dropInvite(inviteId);
    return error;
  }

  #fail(inviteId: string, cause: unknown): never {
    throw this.forgetIfGone(inviteId, cause);
  }

  /** The user got into this chat: it is followed from now on. */
  async #enter(chat: Chat, operation: OperationHandle): Promise<string | null> {
    const chatId = absorbChat(this.world, chat);
    if (chatId !== null) await operation.run(() => this.engine.openChat(chatId));
    return chatId;
  }
}
