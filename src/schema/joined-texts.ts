import { create } from "@bufbuild/protobuf";
import { type FormattedText, FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";

/** Both texts as one, the second on lines of its own. */
export function joinedTexts(first: FormattedText | undefined, second: FormattedText) {
  if (!first?.text.trim()) return second;
  const start = `${first.text}\n`;
  const moved = second.entities.map((entity) => ({
    ...entity,
    offset: entity.offset + start.length,
  }));
  return create(FormattedTextSchema, {
    text: start + second.text,
    entities: [...first.entities, ...moved],
  });
}

/** Whether a text ends as `joinedTexts` makes it end. */
export const endsWithText = (text: FormattedText | undefined, last: FormattedText): boolean =>
  text?.text === last.text || text?.text.endsWith(`\n${last.text}`) === true;
