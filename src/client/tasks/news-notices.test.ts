// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { type NewsPost, NewsPostSchema } from "@proto/ulmera/v1/domain/news_pb";
import { expect, test, vi } from "vitest";
import { TableStore } from "@/lib/store/table-store";
import { announceNews } from "./news-notices";

test("a new post is told when the user looks, and in one tab", async () => {
  const look = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  const untoldNews = new TableStore<true>();
  const post = create(NewsPostSchema);
  const news = new TableStore<NewsPost>([["post", post]]);
  const notify = vi.fn();
  // The first claim wins and each later one loses, as if another tab had been faster.
  const claim = vi.fn(async () => false).mockResolvedValueOnce(true);
  const stop = announceNews({ untoldNews, news, claim, notify });
  untoldNews.setKey("post", true);
  // While the page is hidden the post isn't even claimed; otherwise this tab would take the word
  // without anybody looking.
  expect(claim).not.toHaveBeenCalled();

  look.mockReturnValue(false);
  for (const _ of ["here", "again"]) document.dispatchEvent(new Event("visibilitychange"));
  await vi.waitFor(() => expect(notify.mock.calls).toEqual([[{ kind: "newsPublished", post }]]));
  // The post stays in `untoldNews` here, so both looks ask for it. Only the claim's answer keeps
  // the notice to one.
  expect(claim.mock.calls).toEqual([["post"], ["post"]]);
  stop();
});
