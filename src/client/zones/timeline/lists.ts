import type { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidFromString } from "@/schema/ids";
import { introduced } from "../answers";
import type { TimelineContext } from "./context";

/** Lists of messages. Screens keep the pages; the world gets to know who and what they name. */
export function messageLists({ world, rpc, run }: TimelineContext) {
  return {
    listPinned: (timelineId: string, cursor?: Uint8Array) =>
      run("listPinned", (call) => {
        const request = { timelineId: uuidFromString(timelineId), page: { cursor } };
        return introduced(world, rpc.listPinned(request, call));
      }),

    listThreads: (timelineId: string, cursor?: Uint8Array) =>
      run("listThreads", (call) => {
        const request = { timelineId: uuidFromString(timelineId), page: { cursor } };
        return introduced(world, rpc.listThreads(request, call));
      }),

    /** In one timeline, or in all of the user's. */
    search: (
      query: string,
      timelineId?: string | null,
      cursor?: Uint8Array,
      filters: readonly ContentKind[] = [],
    ) =>
      run("search", (call) => {
        const request = {
          timelineId: timelineId ? uuidFromString(timelineId) : undefined,
          query,
          filters: [...filters],
          page: { cursor },
        };
        return introduced(world, rpc.searchMessages(request, call));
      }),
  };
}
