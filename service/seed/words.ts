import type { MessageInitShape } from "@bufbuild/protobuf";
import type { MessageEntitySchema } from "@proto/ulmera/v1/domain/timeline_pb";

type Kind = NonNullable<MessageInitShape<typeof MessageEntitySchema>["kind"]>;
type Marked = { text: string; kind: Kind };
export type Words = { text: string; entities?: MessageInitShape<typeof MessageEntitySchema>[] };

/** Marks a piece of a text: `words("See ", marked("this", { case: "bold", value: {} }))`. */
export const marked = (text: string, kind: Kind): Marked => ({ text, kind });
export const bold = (text: string): Marked => marked(text, { case: "bold", value: {} });

/** What a client marks by itself while somebody types. */
const found: readonly [RegExp, Kind][] = [
  [/(?<![\w@/])@[a-z]\w{2,31}/gi, { case: "mention", value: {} }],
  [/https?:\/\/[^\s]+[^\s.,)]/gi, { case: "url", value: {} }],
  [/(?<![\w#/])#[\p{L}\d_]+/gu, { case: "hashtag", value: {} }],
];

/** A formatted text from plain and marked pieces. */
export function words(...pieces: readonly (string | Marked)[]): Words {
  let text = "";
  const entities: Words["entities"] = [];
  for (const piece of pieces) {
    if (typeof piece === "string") {
      for (const [form, kind] of found) {
        for (const { index, 0: match } of piece.matchAll(form)) {
          entities.push({ offset: text.length + index, length: match.length, kind });
        }
      }
      text += piece;
    } else {
      entities.push({ offset: text.length, length: piece.text.length, kind: piece.kind });
      text += piece.text;
    }
  }
  return { text, entities };
}

/** The options of a poll, or the items of a list. */
export const texts = (...list: readonly string[]): Words[] => list.map((text) => ({ text }));
