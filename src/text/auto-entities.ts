import { create } from "@bufbuild/protobuf";
import { type MessageEntity, MessageEntitySchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { inCanonicalOrder } from "./formatted-text";

/** A web address in running text. It has no entity: whoever shows the text links it. */
export const linkRun = /(?:https?:\/\/|www\.)[^\s<]+/gi;

/** An address of mail. The first group is what must stand before it, the second the address. */
export const emailRun = /(^|\s)([^\s@]+@[^\s@]+\.[A-Za-z]{2,})/g;

/** In each, the first group is what must stand before the entity, the second the entity itself. */
const detectors = [
  ["email", emailRun],
  ["mention", /(^|[^\w@])(@\w{2,32})(?!\w)/g],
  ["hashtag", /(^|[^\w#])(#\w{1,64})/g],
  ["cashtag", /(^|[^\w$])(\$[A-Z]{1,8})(?!\w)/g],
] as const;

/** Adds the addresses, mentions and tags that lie outside of links and of the given entities. */
export function detectAutoEntities(
  text: string,
  entities: readonly MessageEntity[] = [],
): MessageEntity[] {
  const taken = new Uint8Array(text.length);
  for (const { offset, length } of entities) taken.fill(1, offset, offset + length);
  for (const { index, 0: link } of text.matchAll(linkRun)) {
    taken.fill(1, index, index + link.length);
  }
  const detected = detectors.flatMap(([kind, pattern]) =>
    Array.from(text.matchAll(pattern), ({ index, 1: before = "", 2: found = "" }) => {
      const offset = index + before.length;
      const { length } = found;
      return create(MessageEntitySchema, { offset, length, kind: { case: kind, value: {} } });
    }),
  );
  const free = detected.filter(
    ({ offset, length }) => !taken.subarray(offset, offset + length).includes(1),
  );
  return inCanonicalOrder([...entities, ...free]);
}
