import { create } from "@bufbuild/protobuf";
import {
  type FormattedText,
  FormattedTextSchema,
  type MessageEntity,
  MessageEntitySchema,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { uuidFromString } from "@/schema/ids";

/**
 * A text and the entities that mark its parts. Offsets and lengths count UTF-16 code units, as
 * strings do. Entities of other senders may point anywhere: `validEntities` comes first.
 */
export type TextWithEntities = { text: string; entities: MessageEntity[] };

/** The styles that a person applies by hand; each is an entity kind without further fields. */
export type InlineStyle =
  "bold" | "italic" | "underline" | "strike" | "spoiler" | "code" | "blockquote";

export function formattedText(text: string, entities: MessageEntity[] = []): FormattedText {
  return create(FormattedTextSchema, { text, entities });
}

export function plainEntity(style: InlineStyle, offset: number, length: number): MessageEntity {
  return create(MessageEntitySchema, { offset, length, kind: { case: style, value: {} } });
}

/** The service refuses longer ones. */
export const LONGEST_LANGUAGE = 40;
export const LONGEST_ADDRESS = 2048;

export function preEntity(language: string, offset: number, length: number): MessageEntity {
  return create(MessageEntitySchema, {
    offset,
    length,
    kind: { case: "pre", value: { language } },
  });
}

export function textUrlEntity(url: string, offset: number, length: number): MessageEntity {
  return create(MessageEntitySchema, { offset, length, kind: { case: "textUrl", value: { url } } });
}

export function mentionEntity(offset: number, length: number): MessageEntity {
  return create(MessageEntitySchema, { offset, length, kind: { case: "mention", value: {} } });
}

export function mentionNameEntity(id: string, offset: number, length: number): MessageEntity {
  const value = { userId: uuidFromString(id) };
  return create(MessageEntitySchema, { offset, length, kind: { case: "mentionName", value } });
}

export function roleMentionEntity(id: string, offset: number, length: number): MessageEntity {
  const value = { roleId: uuidFromString(id) };
  return create(MessageEntitySchema, { offset, length, kind: { case: "roleMention", value } });
}

/** The entities that cover a part of the text. */
export function validEntities(entities: readonly MessageEntity[], text: string): MessageEntity[] {
  return entities.filter(
    ({ offset, length }) => length > 0 && offset >= 0 && offset + length <= text.length,
  );
}

/** By start; of those that start together, the longer first, so that it can hold the others. */
export function inCanonicalOrder(entities: readonly MessageEntity[]): MessageEntity[] {
  return entities.toSorted((a, b) => a.offset - b.offset || b.length - a.length);
}

/** Removes white space at both ends; the entities keep to their characters. */
export function trimFormattedText(text: string, entities: MessageEntity[]): TextWithEntities {
  const trimmed = text.trim();
  if (trimmed.length === text.length) return { text, entities };
  const lead = text.length - text.trimStart().length;
  const moved = entities.map((entity) => {
    const start = Math.max(0, entity.offset - lead);
    const end = Math.min(trimmed.length, entity.offset + entity.length - lead);
    return { ...entity, offset: start, length: end - start };
  });
  return { text: trimmed, entities: moved.filter(({ length }) => length > 0) };
}
