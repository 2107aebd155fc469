/*
 * Carries out what users do to existing messages, each action as a named operation. Edits,
 * forwards and pins wait for the service and only then change the world, so a refusal leaves the
 * screen as it was. Reactions go another way: setReactions just gives the list to the reaction
 * queue, while sendSetReactions makes the request and reports the answer to the user's own
 * reactions. Deleting and the interaction methods send a request and change nothing in the world
 * themselves.
 */
import type {
  FormattedText,
  Message,
  Message_ComponentRow,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { applyMessageToTimeline, timelineTail, updateWindow } from "../../world/appliers/messages";
import { messageKey } from "../../world/message-key";
import { reactionRow } from "../../world/own-reactions";
import { mapWindowMessage } from "../../world/timeline-window";
import { absorbChat } from "../answers";
import type { TimelineContext } from "./context";
import { type MsgId, toMsgId } from "./msg-id";
import { type MessageTarget, pbTarget, showSent } from "./sending";

/** What people do to messages that are there. */
export function messageActions({ world, rpc, intents, run }: TimelineContext) {
  return {
    edit: (
      timelineId: string,
      msgId: MsgId,
      text: FormattedText,
      components: readonly Message_ComponentRow[] = [],
    ) =>
      run("edit", async (call): Promise<Message | undefined> => {
        const { message } = await rpc.editMessage(
          {
            timelineId: uuidFromString(timelineId),
            msgId: toMsgId(msgId),
            text,
            components: [...components],
          },
          call,
        );
        // An answer without a message leaves the timeline alone, and the caller gets undefined.
        if (message) applyMessageToTimeline(world, timelineId, message, false);
        return message;
      }),

    /** For everybody. The messages go when the service tells of it. */
    delete: (timelineId: string, msgIds: readonly MsgId[]) =>
      run("delete", async (call) => {
        // Ids such as 7, "7" and 7n become the same bigint. Text that is no whole number makes
        // BigInt throw here, so the operation fails before a request goes out.
        const request = {
          timelineId: uuidFromString(timelineId),
          msgIds: msgIds.map(toMsgId),
        };
        await rpc.deleteMessage(request, call);
      }),

    forward: (fromTimelineId: string, msgIds: readonly MsgId[], target: MessageTarget) =>
      run("forward", async (call): Promise<Message[]> => {
        // The random id is made inside the operation, so each run of this callback sends a new
        // one.
        const { messages, createdChat } = await rpc.forwardMessages(
          {
            fromTimelineId: uuidFromString(fromTimelineId),
            msgIds: msgIds.map(toMsgId),
            target: pbTarget(target),
            randomId: uuidFromString(randomUuid()),
          },
          call,
        );
        // The chat that forwarding may have created goes into the world before the messages are
        // shown.
        absorbChat(world, createdChat);
        for (const message of messages) showSent(world, message);
        return messages;
      }),

    setPin: (timelineId: string, msgId: MsgId, isPinned: boolean) =>
      run("setPin", async (call) => {
        const id = toMsgId(msgId);
        const request = { timelineId: uuidFromString(timelineId), msgId: id, pinned: isPinned };
        await rpc.setPin(request, call);
        // Reached only when the service has accepted. A message that already has the wanted state
        // is returned as the same object, so pinning twice makes no new copy of it.
        updateWindow(world, timelineId, (window) =>
          mapWindowMessage(window, timelineTail(world, timelineId), id, (message) =>
            message.isPinned === isPinned ? message : { ...message, isPinned },
          ),
        );
      }),

    /** The user's whole list for this message: shown at once, delivered when there is a line. */
    setReactions: (timelineId: string, msgId: MsgId, emojis: readonly string[]) =>
      run("setReactions", async () => {
        // The result isn't awaited: the operation ends without waiting for delivery, and its
        // outcome doesn't reach the caller. Converting the id first gives 7 and "7" the same key,
        // so a later list for that message meets the earlier one.
        void intents().reactionIntents.set(messageKey(timelineId, toMsgId(msgId)), emojis);
      }),

    sendSetReactions: (timelineId: string, msgId: bigint, emojis: readonly string[]) =>
      run("sendSetReactions", async (call) => {
        const request = { timelineId: uuidFromString(timelineId), msgId, emojis: [...emojis] };
        const { reaction } = await rpc.setReactions(request, call);
        // Without a reaction in the answer there is nothing to report, and the own reactions hear
        // nothing.
        if (!reaction) return;
        world.ownReactions.hearAnswer(messageKey(timelineId, msgId), reactionRow(reaction));
      }),

    /** A button or a choice under a bot's message; the bot answers over the stream. */
    submitInteraction: (press: {
      timelineId: string;
      msgId: MsgId;
      componentId: string;
      value?: string;
    }) =>
      run("submitInteraction", async (call) => {
        // Only the two ids that name the message need converting; the component and its optional
        // value go on as they came.
        const { timelineId, msgId, ...choice } = press;
        const message = { timelineId: uuidFromString(timelineId), msgId: toMsgId(msgId) };
        await rpc.submitInteraction({ ...message, ...choice }, call);
      }),

    answerInteraction: ({ interactionId, toast }: { interactionId: string; toast: string }) =>
      run("answerInteraction", async (call) => {
        const request = { interactionId: uuidFromString(interactionId), toast };
        await rpc.answerInteraction(request, call);
      }),
  };
}
