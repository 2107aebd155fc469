import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { uuidToString } from "@/schema/ids";
import type { TimelineContext } from "./context";
import type { LoadHistory } from "./history";
import { whileLoaded } from "./while-loaded";

const REPAIR_PASSES = 5;

/** A window from the offline cache may name files that the cache has lost: asks for them once. */
export function missingFilesRepair({ world }: TimelineContext, loadHistory: LoadHistory) {
  const { windows, files } = world.tables;
  const repaired = whileLoaded<true>(windows);

  const isUnknown = (id: Uuid) => {
    const fileId = uuidToString(id);
    return fileId !== null && !files.has(fileId);
  };
  /** The first message on screen with a file that nobody has described. */
  const messageWithoutFile = (timelineId: string) =>
    windows
      .get(timelineId)
      ?.messages.find(({ msgId, fileIds }) => msgId > 0n && fileIds.some(isUnknown))?.msgId;

  return async (timelineId: string): Promise<void> => {
    if (repaired.has(timelineId)) return;
    repaired.set(timelineId, true);
    for (let pass = 0; pass < REPAIR_PASSES; pass++) {
      const anchorMsgId = messageWithoutFile(timelineId);
      if (anchorMsgId === undefined) return;
      const query = { direction: "around", anchorMsgId, activate: false } as const;
      try {
        await loadHistory(timelineId, query);
      } catch {
        return;
      }
      // The service doesn't have it either.
      if (messageWithoutFile(timelineId) === anchorMsgId) return;
    }
  };
}
