import type { FormattedText, Message } from "@proto/ulmera/v1/domain/timeline_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** What somebody selects on a screen breaks its lines in other places. */
const unbroken = (text: string) => text.replace(/\s+/g, "");

/** Everything that people read in a message: its text, its poll or list, the names of its files. */
function wordsOf({ tables }: Transaction, message: Message): string {
  const key = [idText(message.timelineId), message.msgId] as const;
  const [poll, todo] = [tables.polls.get(...key), tables.todos.get(...key)];
  const texts = [
    message.text,
    poll?.question,
    ...(poll?.options ?? []).map(({ text }) => text),
    todo?.title,
    ...(todo?.items ?? []).map(({ title }) => title),
  ].map((text) => text?.text ?? "");
  const names = message.fileIds.map((id) => tables.files.get(idText(id))?.fileName ?? "");
  return [...texts, ...names].join("\n");
}

/** The quote of an answer, if the message says so: nobody puts words into another one's mouth. */
export function trueQuote(
  tx: Transaction,
  message: Message,
  quote: FormattedText | undefined,
): FormattedText | undefined {
  const quoted = unbroken(quote?.text ?? "");
  return quoted && unbroken(wordsOf(tx, message)).includes(quoted) ? quote : undefined;
}
