import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { deviceTexts } from "@/lib/store/kept-texts";
import { TableStore } from "@/lib/store/table-store";

/** What is played of each participant, in percent; who isn't named plays at 100. */

function storedVolumes(key: string): TableStore<number> {
  const volumes = new TableStore<number>(readVolumes(key));
  volumes.subscribe(() =>
    deviceTexts.write(key, JSON.stringify(Object.fromEntries(volumes.entries()))),
  );
  return volumes;
}

function readVolumes(key: string): [string, number][] {
  const stored = parseJson(deviceTexts.read(key));
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return entries.filter((entry): entry is [string, number] => Number.isFinite(entry[1]));
}

/** The microphone: up to 200. */
export const participantVolumesStore = storedVolumes("ulmera:participant-volumes");
/** The sound of a shared screen or program: up to 100. */
export const participantStreamVolumesStore = storedVolumes("ulmera:participant-stream-volumes");
