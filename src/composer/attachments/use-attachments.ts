import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import { ulmera, ulmeraOrNull } from "@/client/current-client";
import type { ChatCapabilities } from "@/derived/messages/capabilities";
import { perClient } from "@/derived/per-client";
import { translate } from "@/i18n/i18n";
import { useRow } from "@/lib/store/hooks";
import { TableStore } from "@/lib/store/table-store";
import { noteUnsavedWork } from "@/lib/unsaved-work";
import { inAllowedWay } from "./allowed-way";
import { type ComposerAttachment, dropObjectUrl, isImage, isSentAsDocument } from "./attachment";

/**
 * What waits to be sent, by the place that it is meant for. It lives as long as the page: a photo
 * chosen for one chat is still there when its sender comes back, and never goes to another.
 */
const attachmentsOf = perClient(() => new TableStore<readonly ComposerAttachment[]>());
const none: readonly ComposerAttachment[] = [];

noteUnsavedWork(() => {
  const client = ulmeraOrNull();
  return client !== null && [...attachmentsOf(client).values()].some(({ length }) => length > 0);
});

type Options = {
  place: string;
  caps: ChatCapabilities;
  droppedFiles?: readonly File[];
  onClearDroppedFiles?: () => void;
};

export type Attachments = ReturnType<typeof useAttachments>;

export function useAttachments({ place, caps, droppedFiles, onClearDroppedFiles }: Options) {
  const table = attachmentsOf(ulmera());
  const list = useRow(table, place) ?? none;
  /** The one that an editor shows. */
  const [opened, setOpened] = useState<File | null>(null);
  const set = (next: readonly ComposerAttachment[]) => table.setKey(place, next);
  const change = (file: File, change: Partial<ComposerAttachment>) =>
    set((table.get(place) ?? none).map((one) => (one.file === file ? { ...one, ...change } : one)));

  const add = (files: readonly File[]) => {
    const added = files.flatMap(
      (file) => inAllowedWay({ file, asDocument: isSentAsDocument(file) }, caps) ?? [],
    );
    // Pasted and dropped files pass by the menu, which only offers what is allowed.
    if (added.length < files.length) toast.error(translate("ulmera.errors.contentForbidden"));
    if (added.length === 0) return;
    set([...(table.get(place) ?? none), ...added]);
    const [only] = added;
    // An animated picture would leave the editor as a still one: nobody is led there.
    const isStill = only && isImage(only.file) && only.file.type !== "image/gif";
    if (added.length === 1 && isStill && !only.asDocument) setOpened(only.file);
  };

  const handled = useRef<readonly File[]>(undefined);
  useEffect(() => {
    if (!droppedFiles?.length || handled.current === droppedFiles) return;
    handled.current = droppedFiles;
    add(droppedFiles);
    onClearDroppedFiles?.();
  });

  return {
    list,
    add,
    remove(index: number) {
      set(list.toSpliced(index, 1));
      if (list[index]) dropObjectUrl(list[index].file);
    },
    toggleAsDocument(index: number) {
      const one = list[index];
      if (one) change(one.file, { asDocument: !one.asDocument });
    },
    clear: () => set(none),
    /** After a failure, unless others have been chosen since. */
    giveBack(attachments: readonly ComposerAttachment[]) {
      if (!table.get(place)?.length) set(attachments);
    },
    opened: list.some(({ file }) => file === opened) ? opened : null,
    open: (index: number) => setOpened(list[index]?.file ?? null),
    close: () => setOpened(null),
    /** The editor is done: its file takes the place of the one that it showed. */
    replaceOpened(file: File) {
      if (opened) {
        change(opened, { file });
        dropObjectUrl(opened);
      }
      setOpened(null);
    },
  };
}
