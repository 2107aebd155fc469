/*
 * Answers lookups of people: by exact handle, by part of a name or handle, and by id. Results come
 * with the avatar files they refer to, and where the caller's view matters also with the relation
 * to them. What was typed is normalized in the shared search helpers before it reaches a query.
 */
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import type { UserService } from "@proto/ulmera/v1/rpc/user_pb";
import { isCommunity } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { notFound } from "../core/refusals";
import { pageNamed, picturesOf, searchedHandle } from "./found";
import { relationTo } from "./relations";

export const findPeopleMethods: Handlers<typeof UserService> = {
  resolveHandle({ tx, me }, request) {
    const handle = searchedHandle(request.handle);
    // An input of just "@" leaves an empty handle, which skips both queries and ends as not found.
    // Users are tried before chats.
    const user = handle ? tx.tables.users.first("handle = ?", handle) : undefined;
    if (user) {
      const [avatarFile] = picturesOf(tx, [user]);
      const relation = relationTo(tx, me, idText(user.id));
      return { owner: { case: "user", value: user }, avatarFile, relation };
    }
    const chat = handle ? tx.tables.chats.first("handle = ?", handle) : undefined;
    if (!chat) throw notFound("handle");
    return { owner: { case: "chat", value: chat }, avatarFile: picturesOf(tx, [chat])[0] };
  },

  searchUsers({ tx, me }, { query, page: request }) {
    const page = pageOf(request, 50, [""]);
    const [named, ...values] = pageNamed("users", query, page);
    // The part from pageNamed carries ORDER BY and LIMIT, so it must stay last, and its values
    // must follow those of the conditions before it.
    const found = tx.tables.users.where(
      `kind <> ? AND deleted = 0 AND id <> ? AND ${named}`,
      UserKind.GUEST,
      me,
      ...values,
    );
    const cut = cutPage(found, page, ({ id }) => [idText(id)]);
    return {
      hits: cut.rows.map((user) => ({ user, relation: relationTo(tx, me, idText(user.id)) })),
      avatarFiles: picturesOf(tx, cut.rows),
      page: cut.page,
    };
  },

  getUsers({ tx }, { userIds }) {
    // Unknown ids are left out, so the answer can be shorter than the request.
    const users = userIds.flatMap((id) => tx.tables.users.get(idText(id)) ?? []);
    return { users, avatarFiles: picturesOf(tx, users) };
  },

  getAccountDeletionEligibility: ({ tx, me }) => ({
    ownedChats: tx.tables.chats.where("owner = ? ORDER BY id", me).filter(isCommunity),
  }),
};
