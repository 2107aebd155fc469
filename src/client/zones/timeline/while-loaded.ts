import type { WorldTables } from "../../world/world-tables";

/** What is remembered of timelines, each for as long as its messages are loaded. */
export function whileLoaded<Value>(windows: WorldTables["windows"]): Map<string, Value> {
  const remembered = new Map<string, Value>();
  windows.listen((changed) => {
    const timelineIds = changed === undefined ? [...remembered.keys()] : [changed];
    for (const timelineId of timelineIds) {
      if (!windows.has(timelineId)) remembered.delete(timelineId);
    }
  });
  return remembered;
}
