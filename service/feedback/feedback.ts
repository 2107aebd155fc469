import { toBinary } from "@bufbuild/protobuf";
import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import {
  type FeedbackService,
  SubmitFeedbackRequestSchema,
} from "@proto/ulmera/v1/feedback/service_pb";
import { hourMs } from "@/lib/durations";
import type { Engine } from "../core/engine";
import { beginningOfIds, idOf } from "../core/ids";
import type { Handlers } from "../core/methods";
import { invalid, tooOften } from "../core/refusals";
import { shortened } from "../core/shortened";
import { plainLine } from "../core/texts";
import type { Transaction } from "../core/transaction";
import { requireFile } from "../records/file-refs";

/** What people have written to those who make this. `request` is all that they sent. */
export const feedbackLayout = `
  CREATE TABLE feedback (id TEXT PRIMARY KEY, user TEXT, request BLOB, createdAtMs INTEGER)
    WITHOUT ROWID;
`;

const SHORTEST = 10;
const LONGEST = 4000;
const MOST_ATTACHMENTS = 3;
const LONGEST_CONTEXT = 65_536;
const MOST_IN_AN_HOUR = 20;

/** All of it is kept. */
function refuseTooMuch({ database, now }: Transaction, userId: string): void {
  const [first, ...more] = database.all<{ createdAtMs: number }>(
    "SELECT createdAtMs FROM feedback WHERE id > ? AND user = ? ORDER BY id",
    beginningOfIds(now - hourMs),
    userId,
  );
  if (!first || more.length + 1 < MOST_IN_AN_HOUR) return;
  throw tooOften(Math.ceil((first.createdAtMs + hourMs - now) / 1000));
}

export const feedbackMethods = (engine: Engine): Handlers<typeof FeedbackService> => ({
  submitFeedback({ tx, me }, request) {
    const { category, contextJson, attachments } = request;
    const text = request.text.trim();
    if (!category || !(category in FeedbackCategory)) throw invalid("no such category");
    if (text.length < SHORTEST || text.length > LONGEST) {
      throw invalid(`feedback has ${SHORTEST} to ${LONGEST} characters`);
    }
    if (contextJson.length > LONGEST_CONTEXT) throw invalid("the context is too long");
    if (attachments.length > MOST_ATTACHMENTS) throw invalid("too many attachments");
    for (const attachment of attachments) requireFile(tx, attachment);
    refuseTooMuch(tx, me);
    const id = tx.newId();
    tx.database.run(
      "INSERT INTO feedback (id, user, request, createdAtMs) VALUES (?, ?, ?, ?)",
      id,
      me,
      toBinary(SubmitFeedbackRequestSchema, { ...request, text }),
      tx.now,
    );
    const name = tx.tables.users.get(me)?.displayName ?? "";
    const line = `✎ ${FeedbackCategory[category]} · ${name}: ${shortened(plainLine(text), 500)}`;
    tx.outcome.afterwards.push(() => engine.print(line));
    return { id: idOf(id) };
  },
});
