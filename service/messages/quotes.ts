import { create } from "@bufbuild/protobuf";
import {
  type FormattedText,
  FormattedTextSchema,
  type Message,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** What somebody selects on a screen breaks its lines in other places, but between the same words. */
const inOneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** A text as a screen breaks it: code and quotes are blocks, also in the middle of a line. */
function inBlocks({ text, entities }: FormattedText): string {
  const edges = entities
    .filter(({ kind }) => kind.case === "pre" || kind.case === "blockquote")
    .flatMap(({ offset, length }) => [offset, offset + length])
    .sort((a, b) => a - b);
  return [0, ...edges].map((edge, index) => text.slice(edge, edges[index])).join("\n");
}

/** Everything that people read in a message: its text, its poll or list, the names of its files. */
function wordsOf(
  { tables }: Transaction,
  message: Message,
  read: (text: FormattedText) => string,
): string {
  const key = [idText(message.timelineId), message.msgId] as const;
  const [poll, todo] = [tables.polls.get(...key), tables.todos.get(...key)];
  const texts = [
    message.text,
    poll?.question,
    ...(poll?.options ?? []).map(({ text }) => text),
    todo?.title,
    ...(todo?.items ?? []).map(({ title }) => title),
  ].map((text) => (text ? read(text) : ""));
  const names = message.fileIds.map((id) => tables.files.get(idText(id))?.fileName ?? "");
  return [...texts, ...names].join("\n");
}

/**
 * The quote of an answer, if the message says so: nobody puts words into another one's mouth, nor links
 * behind them.
 */
export function trueQuote(
  tx: Transaction,
  message: Message,
  quote: FormattedText | undefined,
): FormattedText | undefined {
  const quoted = inOneLine(quote?.text ?? "");
  const isSaid = (read: (text: FormattedText) => string) =>
    inOneLine(wordsOf(tx, message, read)).includes(quoted);
  if (!quoted || !(isSaid(({ text }) => text) || isSaid(inBlocks))) return undefined;
  return create(FormattedTextSchema, { text: quote?.text });
}
