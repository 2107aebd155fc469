import { Suspense } from "react";
import { lazyPart } from "@/shell/lazy-part";

const LoadedList = lazyPart(async () => (await import("./ForumTopicList")).ForumTopicList);

export const ForumTopicList = ({ forumId }: { forumId: string }) => (
  <Suspense>
    <LoadedList forumId={forumId} />
  </Suspense>
);
