/*
 * Hooks the news into the shell: the dialogs above the routes, the work that reads opened posts,
 * the state of both dialogs, and the title bar's part. Dialogs and title bar load their code on
 * demand. They meet in the stores of open-news, so whoever sets one of these opens or closes a
 * dialog.
 */
import { Suspense } from "react";
import { clientAtom, emptyTableAtom } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { isUuidText } from "@/schema/ids";
import type { Brings } from "@/shell/brings";
import { lazyDialog, lazyPart } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { titleBarNewsSlot } from "@/shell/slots/title-bar";
import {
  closeNewsFeed,
  closeNewsPost,
  newsFeedOpen,
  openNewsFeed,
  openNewsPost,
  openNewsPostId,
  readOpenedNews,
} from "./open-news";

const FeedDialog = lazyDialog(async () => (await import("./NewsFeedDialog")).NewsFeedDialog);
const PostDialog = lazyDialog(async () => (await import("./NewsPostDialog")).NewsPostDialog);
const TitleBarNews = lazyPart(async () => (await import("./NewsList")).TitleBarNews);

function NewsMount() {
  const client = useValue(clientAtom);
  // An id whose post isn't in the table yet gives undefined, and the dialog stays shut until
  // readOpenedNews has loaded the post or cleared the id.
  const post = useRow(client?.stores.news ?? emptyTableAtom, useValue(openNewsPostId));
  const isFeedOpen = useValue(newsFeedOpen) && client !== null;
  // A post opens over the list that it was chosen from.
  return (
    <>
      <Suspense>
        <FeedDialog open={isFeedOpen} onOpenChange={(open) => !open && closeNewsFeed()} />
      </Suspense>
      <Suspense>
        <PostDialog
          post={post}
          open={post !== undefined}
          onOpenChange={(open) => !open && closeNewsPost()}
        />
      </Suspense>
    </>
  );
}

export const brings: Brings = {
  aboveRoutes: [NewsMount],
  work: [readOpenedNews, loadAhead(FeedDialog, PostDialog)],
  dialogs: [
    {
      key: "news",
      state: openNewsPostId,
      read: () => openNewsPostId.get(),
      // A value that isn't a UUID closes the post, so no fetch is started for it.
      apply: (postId) => (isUuidText(postId) ? openNewsPost(postId) : closeNewsPost()),
      close: closeNewsPost,
    },
    {
      key: "newsList",
      state: newsFeedOpen,
      // The feed has no id to keep: a string means open, null means closed.
      read: () => (newsFeedOpen.get() ? "" : null),
      apply: openNewsFeed,
      close: closeNewsFeed,
    },
  ],
  offers: [() => titleBarNewsSlot.fill(TitleBarNews)],
};
