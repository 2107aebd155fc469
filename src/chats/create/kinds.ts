import { translate } from "@/i18n/i18n";
import type { CreateKind } from "@/shell/navigation/navigation-state";

/** What can be made; the other kinds of the flow lead to a chat that exists. */
export type NewChatKind = Exclude<CreateKind, "private" | "join">;

const titles = { group: "newGroup", channel: "newChannel", forum: "newForum" } as const;

export const createKindTitle = (kind: NewChatKind): string =>
  translate(`ulmera.left.newChat.${titles[kind]}`);
