import { PartPlace } from "@/shell/lazy-part";
import { LoadedTopicList } from "./loaded-list";

export const ForumTopicList = ({ forumId }: { forumId: string }) => (
  <PartPlace>
    <LoadedTopicList forumId={forumId} />
  </PartPlace>
);
