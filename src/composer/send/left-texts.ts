import type { FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import type { UlmeraClient } from "@/client/current-client";
import { uuidToString } from "@/schema/ids";
import { SyncPhase } from "@/wire/phases";
import { saveDraft } from "./draft-writer";
import { timelineOfPlace } from "./places";

/**
 * A page that was closed while somebody typed left a text that no other device has. It becomes a
 * draft as soon as the service can be reached: it would win against later ones here.
 */
export function saveLeftTexts(client: UlmeraClient): () => void {
  const { stores, writtenTexts } = client;
  let left: readonly [place: string, text: FormattedText][] | null = null;

  const save = () => {
    if (writtenTexts.isReady.get()) left ??= writtenTexts.all();
    if (!left || stores.syncPhase.get() !== SyncPhase.Live) return;
    stop();
    // The text of a thread or of a call's chat has no other place.
    const ofChats = new Set(
      Array.from(stores.chats.values(), ({ timelineId }) => uuidToString(timelineId)),
    );
    for (const [place, text] of left) {
      const timelineId = timelineOfPlace(place);
      // Who has written on since saves it too.
      const isWaiting = writtenTexts.get(place) === text;
      if (!timelineId || !isWaiting || !ofChats.has(timelineId)) continue;
      void saveDraft(client, text, { timelineId, canDraft: true });
    }
  };
  const stops = [writtenTexts.isReady.listen(save), stores.syncPhase.listen(save)];
  const stop = () => {
    for (const end of stops.splice(0)) end();
  };
  save();
  return stop;
}
