import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { requireWriter } from "../chats/access";
import { idOf, idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import { longest, requireShort } from "./content";
import { requireMaySay, requireUnblocked } from "./may-send";

/** What a person is about to say: drafts and the sign that they are typing. */
export const writingMethods: Handlers<typeof TimelineService> = {
  setTyping({ tx, me }, { timelineId, kind }) {
    const id = idText(timelineId);
    const chat = requireWriter(tx, id, me);
    requireUnblocked(tx, chat, me);
    requireMaySay(tx, chat, id, me);
    tx.outcome.ephemeral.push({
      to: { followersOf: id, except: me },
      event: { kind: { case: "typing", value: { userId: idOf(me), kind } } },
    });
    return {};
  },

  setDraft({ tx, me }, { draft }) {
    if (!draft) throw invalid("the draft is missing");
    requireWriter(tx, idText(draft.timelineId), me);
    requireShort(draft.text, longest.message);
    tx.tables.drafts.put(draft, me);
    tx.toUser(me, { case: "draftUpdated", value: { draft } });
    return {};
  },

  clearDraft({ tx, me }, { timelineId }) {
    if (tx.tables.drafts.delete(me, idText(timelineId))) {
      tx.toUser(me, { case: "draftCleared", value: { timelineId } });
    }
    return {};
  },
};
