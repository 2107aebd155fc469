/*
 * Answers the call that sends a message and fixes the order of its steps. Limits for guests and
 * the search for an earlier answer come before a target is opened or anything is posted. The bot's
 * keyboard follows the message, and the result is then remembered under its randomId, so that a
 * repeat can be recognised.
 */
import type { SendMessageRequest, TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { answerAsDemoBot } from "../bots/demo-bot";
import { chatOfTimeline } from "../chats/access";
import type { Handlers } from "../core/methods";
import { invalid } from "../core/refusals";
import { requireFiles } from "../records/file-refs";
import { isBot } from "./content";
import { requirePatience } from "./may-send";
import { madeBefore, remember } from "./repeats";
import { sendMessage, setReplyKeyboard } from "./send";
import { openTarget } from "./targets";

/** Guests of a call write there, and nothing but words. */
function requirePlainWords({ target, poll, todo, files }: SendMessageRequest): void {
  // A userId is refused as well, because such a target could open a direct chat.
  if (target?.to.case !== "timelineId" || poll || todo || files.length > 0) {
    throw invalid("guests write words");
  }
}

export const sendingMethods: Handlers<typeof TimelineService> = {
  sendMessage({ tx, me, caller, origin }, request) {
    if (caller?.kind === "guest") requirePlainWords(request);
    const { randomId, target, replyKeyboard } = request;
    // A repeated request ends here with the first answer, so it neither posts a second message nor
    // reaches requirePatience below.
    const made = madeBefore(tx, me, request);
    if (made) return { message: made.messages[0], createdChat: made.createdChat };
    const { timelineId, createdChat } = openTarget(tx, me, target);
    const content = { ...request, fileIds: requireFiles(tx, request.files) };
    const { components, isCallPanel } = request;
    // From anybody but a bot, components and isCallPanel are dropped without an error, and so is a
    // replyKeyboard further down.
    const further = isBot(tx, me) ? { randomId, components, isCallPanel } : { randomId };
    const message = sendMessage(tx, timelineId, { userId: me, origin }, content, further);
    requirePatience(tx, timelineId, me, 1);
    if (replyKeyboard && isBot(tx, me)) {
      setReplyKeyboard(tx, chatOfTimeline(tx, timelineId), me, replyKeyboard);
    }
    remember(tx, me, randomId, timelineId, [message]);
    answerAsDemoBot(tx, message);
    return { message, createdChat };
  },
};
