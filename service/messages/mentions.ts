/*
 * Turns the mention entities of a text into user ids. Handles and names lead to a person directly,
 * while roles are collected first and resolved together by holdersOf. Everything meets in one set,
 * so a person mentioned in several ways appears once.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import { isMember, rootOf } from "../chats/access";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** The members whom a text mentions by handle, by name or by a role that may be mentioned. */
export function mentionedIn(
  tx: Transaction,
  chat: Chat,
  text: FormattedText | undefined,
): string[] {
  const found = new Set<string>();
  const roleIds = new Set<string>();
  for (const { kind, offset, length } of text?.entities ?? []) {
    if (kind.case === "mention") {
      const handle = text?.text.slice(offset + 1, offset + length).toLowerCase() ?? "";
      const user = tx.tables.users.first("handle = ?", handle);
      if (user) found.add(idText(user.id));
    } else if (kind.case === "mentionName") found.add(idText(kind.value.userId));
    else if (kind.case === "roleMention") roleIds.add(idText(kind.value.roleId));
  }
  for (const userId of holdersOf(tx, chat, roleIds)) found.add(userId);
  // Checked last, so it also drops outsiders named by handle or by id.
  return [...found].filter((userId) => isMember(tx, chat, userId));
}

function holdersOf(tx: Transaction, chat: Chat, roleIds: ReadonlySet<string>): string[] {
  const rootId = idText(rootOf(tx, chat).id);
  const mentionable = new Set(
    [...roleIds].filter((id) => tx.tables.roles.get(rootId, id)?.mentionable),
  );
  // Spares reading all participants when no mentionable role was named.
  if (mentionable.size === 0) return [];
  return tx.tables.participants
    .where("chat = ?", rootId)
    .filter((member) => member.roleIds.some((id) => mentionable.has(idText(id))))
    .map(({ userId }) => idText(userId));
}
