/*
 * Connects topic creation to the shell: a createTopic request writes the forum's id into one
 * shared value, and the mounted dialog opens from that value.
 */
import { Suspense } from "react";
import { clientValue } from "@/client/client-value";
import { useValue } from "@/lib/store/hooks";
import type { Brings } from "@/shell/brings";
import { lazyDialog } from "@/shell/lazy-part";
import { loadAhead } from "@/shell/load-ahead";
import { createTopic } from "@/shell/requests/chats";
import { LoadedTopicList } from "./loaded-list";

const CreateTopicDialog = lazyDialog(
  async () => (await import("./CreateTopicDialog")).CreateTopicDialog,
);

const newTopic = clientValue({ isOpen: false, forumId: "" });

function NewTopicMount() {
  const { isOpen, forumId } = useValue(newTopic);
  // Closing changes isOpen and keeps forumId, so the dialog's forum stays the same until the next
  // request replaces both.
  const setOpen = (open: boolean) => newTopic.set({ forumId, isOpen: open });
  return (
    <Suspense>
      <CreateTopicDialog open={isOpen} forumId={forumId} onOpenChange={setOpen} />
    </Suspense>
  );
}

export const brings: Brings = {
  mounts: [NewTopicMount],
  // The panel must not slide in empty.
  work: [loadAhead(LoadedTopicList)],
  offers: [() => createTopic.take(({ forumId }) => newTopic.set({ isOpen: true, forumId }))],
};
