import { timingSafeEqual } from "node:crypto";
import type { FileRef, MediaFile } from "@proto/ulmera/v1/domain/media_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { idText } from "../core/ids";
import { invalid } from "../core/refusals";
import type { Transaction } from "../core/transaction";

type Named = Pick<FileRef, "fileId" | "accessToken">;

/** The file that a request names: whoever uses one shows its token. */
export function findFile(tx: Transaction, { fileId, accessToken }: Named): MediaFile | undefined {
  const file = tx.tables.files.get(idText(fileId));
  const fits =
    file?.accessToken.length === accessToken.length &&
    timingSafeEqual(file.accessToken, accessToken);
  return fits ? file : undefined;
}

export function requireFile(tx: Transaction, named: Named): MediaFile {
  const file = findFile(tx, named);
  if (!file) throw invalid("no such file, or not its token");
  return file;
}

/** The picture after a change: a request without one keeps it, the all-zero id takes it away. */
export function pictureAfter(
  tx: Transaction,
  wanted: FileRef | undefined,
  current: Uuid | undefined,
): Uuid | undefined {
  if (!wanted) return current;
  return idText(wanted.fileId) ? requireFile(tx, wanted).id : undefined;
}

export const requireFiles = (tx: Transaction, files: readonly FileRef[]): Uuid[] =>
  files.flatMap((file) => requireFile(tx, file).id ?? []);
