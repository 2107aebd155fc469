import { create } from "@bufbuild/protobuf";
import { type WebPage, WebPageSchema } from "@proto/ulmera/v1/domain/media_pb";
import type { Message } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { DueJob } from "../core/due-work";
import type { Engine } from "../core/engine";
import { idOf, idText } from "../core/ids";
import { type Transaction, timelineLog } from "../core/transaction";
import { displayUrl, firstLink, isShareLink } from "./links";
import type { WebPages } from "./web-pages/web-pages";

/** The pages that are to be fetched, when, and for which timelines. */
export const previewLayout = `
  CREATE TABLE awaited_pages (page TEXT PRIMARY KEY, timeline TEXT, due INTEGER) WITHOUT ROWID;
  CREATE INDEX awaited_pages_due ON awaited_pages (due);
`;

/** A fetch that ends in no answer, because the service was killed, is repeated after this time. */
const RETRY_MS = 30_000;

/**
 * The page that a message's first link leads to. It is fetched later; an edited message keeps the
 * one it has. `origin` is the app's own address: its links have cards of their own.
 */
export function previewOf(
  tx: Transaction,
  timelineId: string,
  { text, fileIds, webPageId }: Pick<Message, "text" | "fileIds" | "webPageId">,
  origin: string,
): Uuid | undefined {
  const url = fileIds.length > 0 ? null : firstLink(text);
  if (!url) return undefined;
  const known = tx.tables.webPages.get(idText(webPageId));
  const page = known?.url === url ? known : newPage(tx, url, !isShareLink(url, origin));
  if (page.pending) {
    tx.database.run(
      "INSERT OR IGNORE INTO awaited_pages (page, timeline, due) VALUES (?, ?, ?)",
      idText(page.id),
      timelineId,
      tx.now,
    );
  }
  return page.id;
}

/** The same page for a copy of the message: each has its own, which goes when the message goes. */
export function copyPage(tx: Transaction, pageId: Uuid | undefined): Uuid | undefined {
  const page = tx.tables.webPages.get(idText(pageId));
  if (!page) return undefined;
  const copy = { ...page, id: idOf(tx.newId()) };
  tx.tables.webPages.put(copy);
  return copy.id;
}

function newPage(tx: Transaction, url: string, pending: boolean): WebPage {
  const id = idOf(tx.newId());
  const page = create(WebPageSchema, { id, url, displayUrl: displayUrl(url), pending });
  tx.tables.webPages.put(page);
  return page;
}

/** A page goes with its message, also when it is still being fetched. */
export function forgetPage(tx: Transaction, { timelineId, webPageId }: Message): void {
  const pageId = idText(webPageId);
  if (!tx.tables.webPages.delete(pageId)) return;
  tx.database.run("DELETE FROM awaited_pages WHERE page = ?", pageId);
  tx.retell(timelineLog(idText(timelineId)), pageId, () => null);
}

/** Fetches the pages that messages link to. */
export function linkPreviews(engine: Engine, pages: WebPages): DueJob {
  const { database } = engine;
  const fetchPage = async (pageId: string, stopping: AbortSignal) => {
    const page = engine.tables.webPages.get(pageId);
    if (!page) return;
    const card = await pages.read(page.url, stopping);
    // A page that was given up because the service stops is fetched after the next start.
    if (stopping.aborted) return;
    engine.transact((tx) => showPage(tx, { ...page, ...card, pending: false }));
  };
  return {
    next: () =>
      database.one<{ due: number | null }>("SELECT MIN(due) AS due FROM awaited_pages")?.due ??
      null,
    run: async (now, stopping) => {
      const due = engine.transact((tx) => {
        const rows = tx.database.all<{ page: string }>(
          "SELECT page FROM awaited_pages WHERE due <= ?",
          now,
        );
        tx.database.run("UPDATE awaited_pages SET due = ? WHERE due <= ?", now + RETRY_MS, now);
        return rows;
      });
      await Promise.all(due.map(({ page }) => fetchPage(page, stopping)));
    },
  };
}

function showPage(tx: Transaction, webPage: WebPage): void {
  const pageId = idText(webPage.id);
  const awaited = tx.database.one<{ timeline: string }>(
    "SELECT timeline FROM awaited_pages WHERE page = ?",
    pageId,
  );
  // The message was deleted meanwhile, or links elsewhere.
  if (!awaited) return;
  tx.tables.webPages.put(webPage);
  tx.toTimeline(awaited.timeline, { case: "webPageUpdated", value: { webPage } });
  tx.database.run("DELETE FROM awaited_pages WHERE page = ?", pageId);
}
