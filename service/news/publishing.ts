import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type NewsPost, NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { NotificationKind } from "@proto/ulmera/v1/domain/notification_pb";
import { UserKind } from "@proto/ulmera/v1/domain/user_pb";
import { type NewsContext, newsVisibleFor } from "@/schema/news-visibility";
import { idOf, idText } from "../core/ids";
import type { Transaction } from "../core/transaction";
import { forgetNotificationsAbout, notify } from "../notifications/notify";

// No call publishes news: that is the operator's word.

/** The people who have a client that shows the post. */
function readersOf({ database }: Transaction, post: NewsPost): string[] {
  if (post.platforms.length === 0 && !post.minVersion) {
    const sql = "SELECT id FROM users WHERE kind = ? AND deleted = 0";
    return database.all<{ id: string }>(sql, UserKind.HUMAN).map(({ id }) => id);
  }
  const clients = database
    .all<NewsContext & { user: string }>("SELECT user, platform, appVersion FROM news_clients")
    .filter((context) => newsVisibleFor(post, context));
  return [...new Set(clients.map(({ user }) => user))];
}

export function publishNews(
  tx: Transaction,
  fields: MessageInitShape<typeof NewsPostSchema>,
): NewsPost {
  const now = BigInt(tx.now);
  const id = idOf(tx.newId());
  const post = create(NewsPostSchema, { createdAtMs: now, publishedAtMs: now, ...fields, id });
  tx.tables.newsPosts.put(post);
  const event = { kind: { case: "newsPublished" as const, value: { post } } };
  tx.outcome.ephemeral.push({ to: { everybody: true }, event });
  for (const userId of readersOf(tx, post)) {
    notify(tx, userId, { kind: NotificationKind.NEWS, newsId: id });
  }
  return post;
}

export function changeNews(tx: Transaction, post: NewsPost): void {
  tx.tables.newsPosts.put(post);
  const event = { kind: { case: "newsChanged" as const, value: { post } } };
  tx.outcome.ephemeral.push({ to: { everybody: true }, event });
}

export function removeNews(tx: Transaction, { id }: NewsPost): void {
  const postId = idText(id);
  tx.tables.newsPosts.delete(postId);
  tx.database.run("DELETE FROM news_reads WHERE post = ?", postId);
  tx.database.run("DELETE FROM news_reactions WHERE post = ?", postId);
  forgetNotificationsAbout(tx, "news", postId);
  const event = { kind: { case: "newsRemoved" as const, value: { id } } };
  tx.outcome.ephemeral.push({ to: { everybody: true }, event });
}
