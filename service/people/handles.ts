import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { dayMs } from "@/lib/durations";
import { idText } from "../core/ids";
import { invalid, refuse, tooOften } from "../core/refusals";
import type { Transaction } from "../core/transaction";

/** Who gave up which handle, and when. */
export const handleLayout = `
  CREATE TABLE released_handles (handle TEXT, holder TEXT, atMs INTEGER);
  CREATE INDEX released_handles_by_name ON released_handles (handle, atMs);
  CREATE INDEX released_handles_by_holder ON released_handles (holder, atMs);
`;

/** Whoever may have a handle: a person, a bot or a chat. */
type Holder = Pick<User | Chat, "id" | "handle" | "verified">;
type Verdict = { verdict: HandleAvailability; untilMs?: bigint };

const form = /^[a-z][a-z0-9_]{2,31}$/i;
/** Names that would pass for the service itself. */
const reservedNames = `admin administrator help info moderator news official root
  security service settings support system team ulmera`;
const reserved = new Set(reservedNames.split(/\s+/));

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/** Whether the holder may have a handle. There is no holder yet when it is for something new. */
export function judgeHandle(tx: Transaction, handle: string, holder?: Holder): Verdict {
  if (!form.test(handle)) throw invalid("a handle has 3 to 32 letters, digits and _");
  if (holder && isSame(handle, holder.handle)) return { verdict: HandleAvailability.AVAILABLE };
  if (holder?.verified) return { verdict: HandleAvailability.FROZEN };
  const name = handle.toLowerCase();
  if (reserved.has(name)) return { verdict: HandleAvailability.RESERVED };
  if (tx.tables.users.first("handle = ?", name) || tx.tables.chats.first("handle = ?", name)) {
    return { verdict: HandleAvailability.OCCUPIED };
  }
  const last = tx.database.one<{ holder: string; atMs: number }>(
    "SELECT holder, atMs FROM released_handles WHERE handle = ? ORDER BY atMs DESC LIMIT 1",
    name,
  );
  const untilMs = last ? last.atMs + tx.limits.handleCooldownDays * dayMs : 0;
  if (last?.holder !== idText(holder?.id) && untilMs > tx.now) {
    return { verdict: HandleAvailability.COOLDOWN, untilMs: BigInt(untilMs) };
  }
  return { verdict: HandleAvailability.AVAILABLE };
}

/** Refuses a handle that the holder may not have. */
export function requireHandle(tx: Transaction, handle: string, holder?: Holder): void {
  const { verdict, untilMs } = judgeHandle(tx, handle, holder);
  if (verdict === HandleAvailability.FROZEN) throw refuse("handle", "frozen");
  if (verdict === HandleAvailability.RESERVED) throw refuse("handle", "reserved");
  if (verdict === HandleAvailability.OCCUPIED) throw refuse("handle", "taken");
  if (verdict === HandleAvailability.COOLDOWN) throw refuse("handle", "cooldown", { untilMs });
}

/** Lets a holder change their handle, or give it up for an empty one. The caller stores the record. */
export function changeHandle(tx: Transaction, holder: Holder, handle: string): void {
  if (handle) {
    requireHandle(tx, handle, holder);
    if (isSame(handle, holder.handle)) return;
    requirePatience(tx, holder);
  } else if (holder.verified) throw refuse("handle", "frozen");
  releaseHandle(tx, holder);
}

/** Keeps a handle from others for a while, now that its holder gives it up. */
export function releaseHandle(tx: Transaction, { id, handle }: Holder): void {
  if (!handle) return;
  tx.database.run(
    "INSERT INTO released_handles (handle, holder, atMs) VALUES (?, ?, ?)",
    handle.toLowerCase(),
    idText(id),
    tx.now,
  );
}

function requirePatience(tx: Transaction, { id, handle }: Holder): void {
  const released = tx.database.all<{ atMs: number }>(
    "SELECT atMs FROM released_handles WHERE holder = ? AND atMs > ? ORDER BY atMs",
    idText(id),
    tx.now - dayMs,
  );
  // Without a handle, the last one was given up but not replaced: that change is only made now.
  const changes = handle ? released : released.slice(0, -1);
  const oldest = changes[changes.length - tx.limits.handleChangesPerDay];
  if (oldest) throw tooOften(Math.ceil((oldest.atMs + dayMs - tx.now) / 1000));
}
