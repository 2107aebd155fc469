import { type Chat, ChatKind, ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { Lock, type LucideIcon, Paperclip, Settings, Trash2 } from "lucide-react";
import type { ChatPermissions } from "@/derived/chats/permissions";
import type { TextKey } from "@/i18n/keys";

export type PageId = "general" | "content" | "access" | "delete";

type PageEntry = {
  readonly id: PageId;
  readonly label: TextKey;
  readonly icon: LucideIcon;
  readonly badge?: number;
  readonly destructive?: boolean;
};

type PageGroup = {
  readonly id: "entity" | "people" | "danger";
  readonly label: TextKey;
  readonly items: readonly PageEntry[];
};

type Facts = {
  /** Absent while it isn't loaded, and after somebody deleted it. */
  readonly chat: Chat | undefined;
  readonly permissions: Pick<ChatPermissions, "can" | "isOwner">;
  /** How many people ask to be let in. */
  readonly requestCount: number;
};

const groupLabel = (id: PageGroup["id"]): TextKey => `ulmera.settings.peer.nav.groups.${id}`;

/** The pages that a chat of this kind has for somebody with these rights. */
export function listPages({ chat, permissions }: Facts): readonly PageGroup[] {
  const { can, isOwner } = permissions;
  const isTopic = chat?.kind === ChatKind.TOPIC;
  const entity: PageEntry[] = [
    { id: "general", label: "ulmera.settings.chat.nav.general", icon: Settings },
    { id: "content", label: "ulmera.settings.peer.contentPolicy.nav", icon: Paperclip },
  ];
  const people: PageEntry[] = [
    { id: "access", label: "ulmera.settings.peer.nav.access", icon: Lock },
  ];
  const danger: PageEntry[] = [
    {
      id: "delete",
      label: isTopic
        ? "ulmera.settings.topic.nav.delete"
        : "ulmera.settings.chat.nav.deleteChannel",
      icon: Trash2,
      destructive: true,
    },
  ];
  const groups: PageGroup[] = [{ id: "entity", label: groupLabel("entity"), items: entity }];
  if (!isTopic) groups.push({ id: "people", label: groupLabel("people"), items: people });
  if (isOwner || (isTopic && can(ChatPermission.MANAGE_TOPICS))) {
    groups.push({ id: "danger", label: groupLabel("danger"), items: danger });
  }
  return groups;
}
