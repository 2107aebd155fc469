import { lazyPart, PartPlace } from "@/shell/lazy-part";

const LoadedList = lazyPart(async () => (await import("./ForumTopicList")).ForumTopicList);

export const ForumTopicList = ({ forumId }: { forumId: string }) => (
  <PartPlace>
    <LoadedList forumId={forumId} />
  </PartPlace>
);
