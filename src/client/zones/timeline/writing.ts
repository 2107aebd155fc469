import { create } from "@bufbuild/protobuf";
import { type Draft, DraftSchema, type FormattedText } from "@proto/ulmera/v1/domain/timeline_pb";
import { TypingKind } from "@proto/ulmera/v1/events/ephemeral_pb";
import { uuidFromString } from "@/schema/ids";
import type { TimelineContext } from "./context";
import { type MsgId, toOptionalMsgId } from "./msg-id";

/** What happens while somebody writes: their draft is kept, and the others see them type. */
export function writing({ world, rpc, intents, run }: TimelineContext) {
  return {
    setTyping: (timelineId: string, kind = TypingKind.TEXT) =>
      run("setTyping", async (call) => {
        // A hint that is old in a moment: nothing is done about a lost one.
        await rpc.setTyping({ timelineId: uuidFromString(timelineId), kind }, call).catch(() => {});
      }),

    /** Resolves when the draft outlives this page; with false when it can't. */
    setDraft: (timelineId: string, text: FormattedText, replyToMsgId?: MsgId) =>
      run("setDraft", async () => {
        const draft = create(DraftSchema, {
          timelineId: uuidFromString(timelineId),
          text,
          replyToMsgId: toOptionalMsgId(replyToMsgId),
        });
        return intents().draftIntents.set(timelineId, draft);
      }),

    clearDraft: (timelineId: string) =>
      run("clearDraft", async () => {
        const draft = create(DraftSchema, { timelineId: uuidFromString(timelineId) });
        return intents().draftIntents.set(timelineId, draft);
      }),

    sendDraft: (timelineId: string, draft: Draft) =>
      run("sendDraft", async (call) => {
        const hasText = Boolean(draft.text?.text);
        if (hasText) await rpc.setDraft({ draft }, call);
        else await rpc.clearDraft({ timelineId: uuidFromString(timelineId) }, call);
        world.tables.drafts.own.hearAnswer(timelineId, hasText ? draft : undefined);
      }),
  };
}
