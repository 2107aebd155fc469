/*
 * Shows a forum's topics through the lazily loaded list, with a spinner as the place's fallback.
 */
import { PartPlace } from "@/shell/lazy-part";
import { LateSpinner } from "@/ui/controls/Spinner";
import { LoadedTopicList } from "./loaded-list";

export const ForumTopicList = ({ forumId }: { forumId: string }) => (
  <PartPlace fallback={<LateSpinner className="m-auto size-6" />}>
    <LoadedTopicList forumId={forumId} />
  </PartPlace>
);
