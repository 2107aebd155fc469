import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import {
  FormattedTextSchema,
  type Message,
  Message_ComponentRowSchema,
  Message_ReplyKeyboardSchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import type { TimelineService } from "@proto/ulmera/v1/rpc/timeline_pb";
import { chatOfTimeline, isMember, requireWriter } from "../chats/access";
import { idText } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, notFound, Refusal } from "../core/refusals";
import type { Transaction } from "../core/transaction";
import { languageOf } from "../identity/errors";
import { writeOver } from "../messages/change";
import { requireMessage } from "../messages/find";
import { readUpTo } from "../messages/read-state";
import { sendMessage, setReplyKeyboard } from "../messages/send";
import { answerTo, reactTo, type Saying } from "./lamplighter";

/** The one bot whose program is part of the service. */
const VALUE = "demoBot";

export function adoptDemoBot({ database }: Transaction, botId: string): void {
  database.run('INSERT OR REPLACE INTO "values" (name, value) VALUES (?, ?)', VALUE, botId);
}

const demoBotOf = ({ database }: Transaction): string | undefined =>
  database.one<{ value: string }>('SELECT value FROM "values" WHERE name = ?', VALUE)?.value;

const shownBy = ({ text, components = [] }: Saying) => ({
  text: create(FormattedTextSchema, { text }),
  components: components.map((row) => create(Message_ComponentRowSchema, row)),
});

/** Lets the demo bot answer a message that was just sent, where it is meant. */
export function answerAsDemoBot(tx: Transaction, message: Message): void {
  const botId = demoBotOf(tx);
  const senderId = idText(message.senderUserId);
  if (!botId || senderId === botId) return;
  const timelineId = idText(message.timelineId);
  const chat = chatOfTimeline(tx, timelineId);
  if (!isMember(tx, chat, botId) || timelineId !== idText(chat.timelineId)) return;
  const language = languageOf(tx.tables.settings.get(senderId)?.locale) ?? "ru";
  const isAlone = chat.kind === ChatKind.DIRECT;
  const answer = answerTo(message.text?.text ?? "", language, isAlone);
  if (!answer) return;
  readUpTo(tx, botId, timelineId, Number(message.msgId));
  const { text, components } = shownBy(answer);
  const sender = { userId: botId, origin: "" };
  try {
    sendMessage(tx, timelineId, sender, { text, fileIds: [] }, { components });
  } catch (error) {
    // Where it may not write it stays silent, and the one who called it still has written.
    if (error instanceof Refusal) return;
    throw error;
  }
  if (answer.replyKeyboard) {
    const keyboard = create(Message_ReplyKeyboardSchema, answer.replyKeyboard);
    setReplyKeyboard(tx, chat, botId, keyboard);
  }
}

/** The control of a message that somebody used. */
function requireControl({ components }: Message, id: string, value: string | undefined): void {
  const control = components.flatMap((row) => row.components).find((one) => one.id === id);
  const isThere =
    control?.kind.case === "select"
      ? control.kind.value.options.some((option) => option.value === value)
      : control !== undefined && value === undefined;
  if (!isThere) throw invalid("the message has no such control");
}

export const interactionMethods: Handlers<typeof TimelineService> = {
  submitInteraction({ tx, me }, { timelineId: timeline, msgId, componentId, value }) {
    const timelineId = idText(timeline);
    const chat = requireWriter(tx, timelineId, me);
    const message = requireMessage(tx, timelineId, msgId);
    requireControl(message, componentId, value);
    // Programs outside of this process can't be told of a press.
    if (idText(message.senderUserId) !== demoBotOf(tx)) return {};
    const reaction = reactTo({ componentId, value }, message.text?.text ?? "");
    if (!reaction) return {};
    if ("toast" in reaction) {
      const event = { kind: { case: "interactionAck" as const, value: reaction } };
      tx.outcome.ephemeral.push({ to: { userId: me }, event });
    } else writeOver(tx, chat, message, shownBy(reaction), "");
    return {};
  },

  /** No press waits for an answer. */
  answerInteraction() {
    throw notFound("interaction");
  },
};
