/*
 * Keeps the stored news posts and the unread counter of the World in line with the service. Pushed
 * posts are filtered by the client's context and then loaded again through `get`, so the service's
 * answer is stored and not the pushed copy. Requests run inside `#run`, and the World is written
 * only after their answer. The counter is set from the service's number on a refresh or a read
 * mark, raised by one for a new unread post, and recounted from the stored posts after a removal.
 */
import { ClientPlatform, type NewsPost, NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { type NewsContext, newsVisibleFor } from "@/schema/news-visibility";
import type { OperationTelemetry } from "@/telemetry/operations";
import type { CallOptions } from "@/wire/rpc-call";
import type { RpcClients } from "@/wire/rpc-clients";
import type { World } from "../world/world";
import { absorbRecord } from "./answers";
import { type RunOperation, zoneOperations } from "./zone-operation";

const NEWS_PAGE_LIMIT = 50;

export type NewsZoneOptions = {
  context?: NewsContext;
  /** Hears of each post that is published while the client runs. */
  onPublished?: (post: NewsPost) => void;
  telemetry?: OperationTelemetry;
};

/** News of the app itself. How many are unread says the service; live posts are counted here. */
export class NewsZone {
  readonly #run: RunOperation;
  readonly #context: NewsContext;
  readonly #onPublished: NewsZoneOptions["onPublished"];

  constructor(
    private readonly world: World,
    private readonly rpc: RpcClients["news"],
    { context, onPublished, telemetry }: NewsZoneOptions = {},
  ) {
    // With these defaults a post bound to a platform or to a lowest version isn't visible.
    this.#context = context ?? { platform: ClientPlatform.UNSPECIFIED, appVersion: "" };
    this.#onPublished = onPublished;
    this.#run = zoneOperations("news", telemetry);
  }

  /** A post that can't be loaded now comes with the next `refresh`. */
  async applyPublished(post: NewsPost): Promise<void> {
    const id = uuidToString(post.id);
    if (id === null || !newsVisibleFor(post, this.#context)) return;
    // A failed load counts as not new, so it neither raises the counter nor announces anything.
    const isNew = await this.get(id).catch(() => false);
    const stored = this.world.tables.news.get(id);
    // `get` also answers true when the service sends no post; then nothing was stored, and this
    // check stops here.
    if (!isNew || !stored) return;
    // A post already read elsewhere is announced but not counted.
    if (!stored.read) this.world.newsUnread.set(this.world.newsUnread.get() + 1);
    this.#onPublished?.(stored);
  }

  /** A changed post that can't be loaded now stays as it was. */
  async applyChanged(post: NewsPost): Promise<void> {
    const id = uuidToString(post.id);
    if (id === null) return;
    if (newsVisibleFor(post, this.#context)) await this.get(id).catch(() => {});
    else this.applyRemoved(id);
  }

  applyRemoved(id: string): void {
    const { tables, newsUnread } = this.world;
    // For an unknown id the service's count must stay: a recount covers loaded posts only and
    // could turn 70 into 2.
    if (!tables.news.has(id)) return;
    tables.news.delKey(id);
    newsUnread.set(this.#unreadIds().length);
  }

  refresh(): Promise<void> {
    return this.#run("refresh", async (options) => {
      const request = { ...this.#context, page: { limit: NEWS_PAGE_LIMIT } };
      const { posts, files, unreadCount } = await this.rpc.listNews(request, options);
      this.world.absorbNews(posts, files);
      // May exceed the number of stored posts, since one page holds at most 50.
      this.world.newsUnread.set(unreadCount);
      // The spread keeps the marks of the other lists.
      this.world.loadedLists.set({ ...this.world.loadedLists.get(), news: true });
    });
  }

  /** The user reads this post. */
  open(id: string): Promise<void> {
    return this.#run("open", (options) => this.#markRead([id], options));
  }

  markAllRead(): Promise<void> {
    return this.#run("markAllRead", async (options) => {
      // Names only loaded posts. An empty list sends no request.
      const ids = this.#unreadIds();
      if (ids.length > 0) await this.#markRead(ids, options);
    });
  }

  /** The user's one reaction to this post; empty takes it back. */
  react(id: string, emoji: string): Promise<void> {
    return this.#run("react", async (options) => {
      const request = { id: uuidFromString(id), emoji };
      const { post } = await this.rpc.setNewsReaction(request, options);
      absorbRecord(this.world.tables.news, NewsPostSchema, post);
    });
  }

  /** Loads a post with its cover. True when it wasn't known before. */
  get(id: string): Promise<boolean> {
    return this.#run("get", async (options) => {
      const { post, cover } = await this.rpc.getNews({ id: uuidFromString(id) }, options);
      // Has to stand between the answer and `absorbNews`: earlier it would miss a post that a
      // refresh stored meanwhile, later it would find the post just stored.
      const isNew = !this.world.tables.news.has(id);
      this.world.absorbNews(post ? [post] : [], cover ? [cover] : []);
      return isNew;
    });
  }

  async #markRead(ids: readonly string[], options: CallOptions): Promise<void> {
    const request = { ids: ids.map(uuidFromString) };
    const { unreadCount } = await this.rpc.markNewsRead(request, options);
    const { news } = this.world.tables;
    for (const id of ids) {
      const post = news.get(id);
      // Replaces the record by a copy instead of changing it in place. Ids that aren't stored or
      // are read already are skipped.
      if (post && !post.read) news.setKey(id, { ...post, read: true });
    }
    this.world.newsUnread.set(unreadCount);
  }

  #unreadIds(): string[] {
    // `flatMap` drops the empty array of a read post and takes an id as one whole element.
    return [...this.world.tables.news.entries()].flatMap(([id, { read }]) => (read ? [] : id));
  }
}
