import type { MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import type { Engine } from "../core/engine";
import { idText } from "../core/ids";
import type { Transaction } from "../core/transaction";

/** Files of deleted messages and accounts. Some are still in use: in copies, or as somebody's picture. */
export const withdrawnLayout = `
  CREATE TABLE withdrawn_files (file TEXT PRIMARY KEY) WITHOUT ROWID;
`;

export function withdrawFiles(tx: Transaction, { fileIds }: { fileIds: readonly Uuid[] }): void {
  for (const id of fileIds.map(idText)) {
    tx.database.run("INSERT OR IGNORE INTO withdrawn_files (file) VALUES (?)", id);
  }
}

/** Whether a file went with its messages. It comes back when somebody uses it anew. */
export function isWithdrawn(
  { database, tables }: Pick<Engine, "database" | "tables">,
  { id }: MediaFile,
): boolean {
  const wasSent = database.one("SELECT file FROM withdrawn_files WHERE file = ?", idText(id));
  if (!wasSent || !id) return false;
  const { files, ...users } = tables;
  // Whatever record uses the file holds the bytes of its id.
  return !Object.values(users).some((table) => table.first("instr(body, ?) > 0", id.value));
}
