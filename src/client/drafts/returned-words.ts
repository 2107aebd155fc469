import type { FormattedText, ScheduledMessage } from "@proto/ulmera/v1/domain/timeline_pb";
import type { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";
import { endsWithText, joinedTexts } from "@/schema/joined-texts";
import type { World } from "../world/world";
import type { TimelineZone } from "../zones/timeline/timeline-zone";

/** They were to be sent later, were refused then, and stand in the draft of their timeline since. */
export type ReturnedWords = { readonly timelineId: string; readonly text: FormattedText };

type Client = {
  world: World;
  timeline: Pick<TimelineZone, "setDraft">;
  /** Tells whoever writes there right now: what they write is about to become the draft. */
  returnedWords: TableStore<ReturnedWords>;
};

/** The service has put a refused message into a draft. What the user made of that one gets it too. */
export function takeWordsBack(
  { world, timeline, returnedWords }: Client,
  { id, timelineId: uuid, text }: ScheduledMessage,
): void {
  const timelineId = uuidToString(uuid);
  if (!text || timelineId === null) return;
  const own = world.tables.drafts.get(timelineId);
  if (!endsWithText(own?.text, text)) {
    void timeline.setDraft(timelineId, joinedTexts(own?.text, text), own?.replyToMsgId);
  }
  returnedWords.setKey(uuidToString(id) ?? "", { timelineId, text });
}
