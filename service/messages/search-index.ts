import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import type { Transaction } from "../core/transaction";

const titleIn = (table: "polls" | "todos") => `coalesce((SELECT words FROM ${table}
  WHERE ${table}.timeline = messages.timeline AND ${table}.message = messages.id), '')`;

/**
 * All that can be found in a message: its text, the title of its poll or list, the names of its files.
 * "Ёлка" is written "елка" as well.
 */
export const soughtText = `replace(messages.words
  || iif(messages.kind IN (${ContentKind.POLL}, ${ContentKind.TODO}),
    ' ' || ${titleIn("polls")} || ' ' || ${titleIn("todos")}, '')
  || iif(messages.files IS NULL, '', ' ' || coalesce((SELECT group_concat(files.name, ' ')
    FROM json_each(messages.files) AS sent JOIN files ON files.id = sent.value), '')), 'ё', 'е')`;

const index = (which: string) => `INSERT OR REPLACE INTO message_words (rowid, words)
  SELECT rowid, ${soughtText} FROM messages WHERE deleted = 0 AND ${which};`;

/**
 * Which messages hold three letters in a row, for what is sought may begin within a word. A poll or a
 * list is stored after its message.
 */
export const searchLayout = `
  CREATE VIRTUAL TABLE message_words USING fts5(words, tokenize = 'trigram', detail = 'none',
    content = '', contentless_delete = 1);
  CREATE TRIGGER words_written AFTER INSERT ON messages WHEN new.words <> '' OR new.files NOT NULL
    BEGIN ${index("rowid = new.rowid")} END;
  CREATE TRIGGER words_changed AFTER UPDATE OF words, files, deleted ON messages
    WHEN new.words <> old.words OR new.files IS NOT old.files OR new.deleted <> old.deleted
    BEGIN DELETE FROM message_words WHERE rowid = old.rowid; ${index("rowid = new.rowid")} END;
  CREATE TRIGGER words_removed AFTER DELETE ON messages
    BEGIN DELETE FROM message_words WHERE rowid = old.rowid; END;
  CREATE TRIGGER poll_written AFTER INSERT ON polls
    BEGIN ${index("timeline = new.timeline AND id = new.message")} END;
  CREATE TRIGGER todo_written AFTER INSERT ON todos
    BEGIN ${index("timeline = new.timeline AND id = new.message")} END;
`;

const MOST_TRIPLES = 20;
/** So many finds are worth a look at each. */
const FEW = 2000;

/** Three letters in a row of all words, as the index is asked for them; "" for shorter words. */
function triplesOf(words: readonly string[]): string {
  const triples = words.flatMap((word) => {
    const letters = [...word];
    return letters.slice(2).map((_, start) => letters.slice(start, start + 3).join(""));
  });
  return [...new Set(triples)]
    .slice(0, MOST_TRIPLES)
    .map((triple) => `"${triple.replaceAll('"', '""')}"`)
    .join(" AND ");
}

/** The rows of all messages that may hold the words, when they are few; else null. */
export function fewRowsWith({ database }: Transaction, words: readonly string[]): number[] | null {
  const triples = triplesOf(words);
  if (!triples) return null;
  const rows = database.all<{ row: number }>(
    "SELECT rowid AS row FROM message_words WHERE message_words MATCH ? LIMIT ?",
    triples,
    FEW + 1,
  );
  return rows.length > FEW ? null : rows.map(({ row }) => row);
}
