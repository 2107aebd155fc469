import type { NewsPost } from "@proto/ulmera/v1/domain/news_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { NewsService } from "@proto/ulmera/v1/news/service_pb";
import { type NewsContext, newsVisibleFor } from "@/schema/news-visibility";
import { idText } from "../core/ids";
import type { Call, Handlers } from "../core/methods";
import { cutPage, pageOf } from "../core/paging";
import { invalid, notFound } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { isOneEmoji } from "../messages/emoji";

/** `news_clients`: what each session last asked for news with. */
export const newsLayout = `
  CREATE TABLE news_reads (user TEXT, post TEXT, PRIMARY KEY (user, post)) WITHOUT ROWID;
  CREATE TABLE news_reactions (post TEXT, user TEXT, emoji TEXT, PRIMARY KEY (post, user))
    WITHOUT ROWID;
  CREATE TABLE news_clients (session TEXT PRIMARY KEY, user TEXT, platform INTEGER, appVersion TEXT)
    WITHOUT ROWID;
`;

const LONGEST_VERSION = 64;

function requirePost({ tables }: Transaction, id: Uuid | undefined): NewsPost {
  const post = tables.newsPosts.get(idText(id));
  if (!post) throw notFound("news");
  return post;
}

/** A post with what the reader has done with it, and others. */
function asReadBy({ database }: Transaction, post: NewsPost, userId: string): NewsPost {
  const id = idText(post.id);
  const wasRead = "SELECT post FROM news_reads WHERE user = ? AND post = ?";
  const reactions = database.all<{ emoji: string; count: number; mine: number }>(
    `SELECT emoji, COUNT(*) AS count, MAX(user = ?) AS mine FROM news_reactions WHERE post = ?
      GROUP BY emoji ORDER BY count DESC, emoji`,
    userId,
    id,
  );
  return {
    ...post,
    read: database.one(wasRead, userId, id) !== undefined,
    reactions: reactions.map(({ emoji, count, mine }) => ({
      $typeName: "ulmera.v1.domain.NewsReaction",
      emoji,
      count,
      mine: mine === 1,
    })),
  };
}

/** The posts for a client, as its user sees them: pinned ones first, then the newest. */
function postsFor(tx: Transaction, userId: string, context: NewsContext): NewsPost[] {
  return tx.tables.newsPosts
    .where("1 = 1 ORDER BY pinned DESC, published DESC, id DESC")
    .filter((post) => newsVisibleFor(post, context))
    .map((post) => asReadBy(tx, post, userId));
}

const unread = (posts: readonly NewsPost[]) => posts.filter(({ read }) => !read).length;

/** The client that asks, as it named itself when it last listed the news. */
const contextOf = ({ tx, caller }: Call): NewsContext =>
  tx.database.one<NewsContext>(
    "SELECT platform, appVersion FROM news_clients WHERE session = ?",
    caller?.sessionId ?? "",
  ) ?? { platform: 0, appVersion: "" };

export const newsMethods: Handlers<typeof NewsService> = {
  listNews({ tx, me, caller }, { platform, appVersion, page: request }) {
    if (appVersion.length > LONGEST_VERSION) throw invalid("no such version");
    tx.database.run(
      `INSERT OR REPLACE INTO news_clients (session, user, platform, appVersion)
        VALUES (?, ?, ?, ?)`,
      caller?.sessionId ?? "",
      me,
      platform,
      appVersion,
    );
    const page = pageOf(request, 50, [""]);
    const all = postsFor(tx, me, { platform, appVersion });
    const start = all.findIndex(({ id }) => idText(id) === page.after[0]) + 1;
    const cut = cutPage(all.slice(start), page, ({ id }) => [idText(id)]);
    return {
      posts: cut.rows,
      files: cut.rows.flatMap(({ coverFileId }) => tx.tables.files.get(idText(coverFileId)) ?? []),
      unreadCount: unread(all),
      page: cut.page,
    };
  },

  getNews({ tx, me }, { id }) {
    const post = requirePost(tx, id);
    const cover = tx.tables.files.get(idText(post.coverFileId));
    return { post: asReadBy(tx, post, me), cover };
  },

  markNewsRead(call, { ids }) {
    const { tx, me } = call;
    for (const id of ids.map(idText).filter((one) => tx.tables.newsPosts.has(one))) {
      tx.database.run("INSERT OR IGNORE INTO news_reads (user, post) VALUES (?, ?)", me, id);
    }
    return { unreadCount: unread(postsFor(tx, me, contextOf(call))) };
  },

  setNewsReaction({ tx, me }, { id, emoji }) {
    const post = requirePost(tx, id);
    if (emoji && !isOneEmoji(emoji)) throw invalid("a reaction is a single emoji");
    const postId = idText(id);
    tx.database.run("DELETE FROM news_reactions WHERE post = ? AND user = ?", postId, me);
    if (emoji) {
      const sql = "INSERT INTO news_reactions (post, user, emoji) VALUES (?, ?, ?)";
      tx.database.run(sql, postId, me, emoji);
    }
    return { post: asReadBy(tx, post, me) };
  },
};
