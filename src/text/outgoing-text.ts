import type { FormattedText, MessageEntity } from "@proto/ulmera/v1/domain/timeline_pb";
import { detectAutoEntities } from "./auto-entities";
import { formattedText, trimFormattedText, validEntities } from "./formatted-text";
import { parseInlineMarkup } from "./inline-markup";

/**
 * What a person typed, as it is sent: markup becomes formatting, mentions and tags are found, white
 * space around it goes. Undefined when no text is left: the message then has no text part. `edited` is the
 * text that the message had: what wasn't touched in it stays as it is.
 */
export function prepareOutgoingText(
  text: string,
  entities: readonly MessageEntity[],
  edited?: FormattedText,
): FormattedText | undefined {
  const parsed = parseInlineMarkup(text, validEntities(entities, text), edited);
  const detected = detectAutoEntities(parsed.text, parsed.entities);
  const trimmed = trimFormattedText(parsed.text, detected);
  return trimmed.text === ""
    ? undefined
    : formattedText(trimmed.text, validEntities(trimmed.entities, trimmed.text));
}
