import { cancelSave, saveMediaFile } from "@/client/files/save-media-file";
import { savedPaths } from "@/client/files/saved-paths";
import { saveTransferKey, transfers } from "@/client/files/transfers";
import { useDerived, useRow } from "@/lib/store/hooks";

export type FileDownload = {
  readonly downloading: boolean;
  /** From 0 to 1; null while nothing is on its way. */
  readonly progress: number | null;
  /** Bytes; 0 while nothing is on its way. */
  readonly received: number;
  readonly total: number;
  /** Where the desktop app has put the file. */
  readonly savedPath: string | undefined;
  save(): void;
  cancel(): void;
};

/** How far a file is on its way to the user's disk, and what brings it there. */
export function useFileDownload(
  fileId: string | null | undefined,
  fileName?: string,
): FileDownload {
  const transfer = useRow(transfers, fileId && saveTransferKey(fileId));
  const savedPath = useDerived(() => (fileId ? savedPaths.get()[fileId] : undefined), [fileId]);
  const downloading = transfer?.state === "active";
  const { received, total } = downloading ? transfer : { received: 0, total: 0 };
  return {
    downloading,
    progress: downloading ? (total > 0 ? received / total : 0) : null,
    received,
    total,
    savedPath,
    save: () => saveMediaFile(fileId, fileName),
    cancel: () => {
      if (fileId) cancelSave(fileId);
    },
  };
}
