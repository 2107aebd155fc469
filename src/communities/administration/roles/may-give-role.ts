import type { ChatRole } from "@proto/ulmera/v1/domain/chat_pb";
import type { ChatPermissions } from "@/derived/chats/permissions";

/** Nobody gives or takes rights that they don't hold themselves. */
export const mayGiveRole = ({ can }: Pick<ChatPermissions, "can">, role: ChatRole): boolean =>
  role.permissions.every(can);
