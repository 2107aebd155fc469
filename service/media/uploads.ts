import { createHash } from "node:crypto";
import { fromBinary, toBinary } from "@bufbuild/protobuf";
import {
  type CompleteUploadRequest,
  type InitUploadRequest,
  InitUploadRequestSchema,
} from "@proto/ulmera/v1/rpc/media_pb";
import { clamp } from "@/lib/clamp";
import { dayMs } from "@/lib/durations";
import type { Engine } from "../core/engine";
import { badUpload, invalid } from "../core/refusals";
import { shortened } from "../core/shortened";
import { withoutHiddenSigns } from "../core/texts";
import type { Transaction } from "../core/transaction";

/**
 * Files on their way. `request` is what was said of the file at the start. `known_files` finds a
 * file that its owner has uploaded before, where they named the hash of its content.
 */
export const uploadLayout = `
  CREATE TABLE uploads (id TEXT PRIMARY KEY, owner TEXT, request BLOB, touchedAtMs INTEGER)
    WITHOUT ROWID;
  CREATE TABLE upload_parts (upload TEXT, part INTEGER, etag TEXT, PRIMARY KEY (upload, part))
    WITHOUT ROWID;
  CREATE TABLE known_files (key TEXT PRIMARY KEY, file TEXT) WITHOUT ROWID;
`;

export const PART_SIZE = 5 * 1024 * 1024;
const LARGEST_FILE = 2 * 1024 ** 3;
const KEPT_MS = dayMs;

export type Upload = { id: string; owner: string; request: InitUploadRequest };
type UploadRow = { id: string; owner: string; request: Uint8Array };

const LONGEST_NAME = 255;

/** What is said of a file, as it's kept. */
export function describedFile(request: InitUploadRequest): InitUploadRequest {
  const { size, mime, audio } = request;
  const fileName = withoutHiddenSigns(request.fileName);
  if (size < 0n || size > LARGEST_FILE) throw invalid("a file has at most 2 GiB");
  if (/[^\x20-\x7e]/.test(mime)) throw invalid("the type can't be read");
  if (fileName.length > LONGEST_NAME || mime.length > LONGEST_NAME) {
    throw invalid(`a file's name or type has more than ${LONGEST_NAME} characters`);
  }
  // Nobody typed these, they come from the file.
  const title = shortened(audio?.title ?? "", LONGEST_NAME);
  const performer = shortened(audio?.performer ?? "", LONGEST_NAME);
  return { ...request, fileName, audio: audio && { ...audio, title, performer } };
}

export function startUpload(tx: Transaction, owner: string, request: InitUploadRequest): string {
  const id = tx.newId();
  tx.database.run(
    "INSERT INTO uploads (id, owner, request, touchedAtMs) VALUES (?, ?, ?, ?)",
    id,
    owner,
    toBinary(InitUploadRequestSchema, request),
    tx.now,
  );
  return id;
}

export function findUpload({ database }: Pick<Engine, "database">, id: string): Upload | undefined {
  const row = database.one<UploadRow>("SELECT * FROM uploads WHERE id = ?", id);
  return row && { ...row, request: fromBinary(InitUploadRequestSchema, row.request) };
}

/** The bytes of a part; 0 when the file has no such part. */
export function partLength(size: bigint, part: number): number {
  const start = (part - 1) * PART_SIZE;
  return part < 1 ? 0 : clamp(Number(size) - start, 0, PART_SIZE);
}

/** Before its bytes arrive: what was there is being overwritten. */
export function forgetPart(tx: Transaction, upload: string, part: number): void {
  tx.database.run("DELETE FROM upload_parts WHERE upload = ? AND part = ?", upload, part);
}

export function notePart(tx: Transaction, upload: string, part: number, etag: string): void {
  tx.database.run(
    "INSERT OR REPLACE INTO upload_parts (upload, part, etag) VALUES (?, ?, ?)",
    upload,
    part,
    etag,
  );
  tx.database.run("UPDATE uploads SET touchedAtMs = ? WHERE id = ?", tx.now, upload);
}

/** Refuses an upload unless all its parts are there, as the request names them. */
export function checkParts(
  tx: Transaction,
  { id, request }: Upload,
  { parts }: CompleteUploadRequest,
): void {
  const stored = tx.database.all<{ part: number; etag: string }>(
    "SELECT part, etag FROM upload_parts WHERE upload = ? ORDER BY part",
    id,
  );
  const isWhole = stored.length === Math.ceil(Number(request.size) / PART_SIZE);
  const isAsNamed =
    parts.length === stored.length &&
    parts.every(
      ({ partNumber, etag }, index) =>
        partNumber === stored[index]?.part && etag === stored[index].etag,
    );
  if (!isWhole || !isAsNamed) throw badUpload("parts are missing or differ");
}

export function endUpload(tx: Transaction, id: string): boolean {
  tx.database.run("DELETE FROM upload_parts WHERE upload = ?", id);
  return tx.database.run("DELETE FROM uploads WHERE id = ?", id) > 0;
}

/** When the next upload has gone a day without a part. */
export function nextExpiry({ database }: Pick<Engine, "database">): number | null {
  const row = database.one<{ first: number | null }>(
    "SELECT MIN(touchedAtMs) AS first FROM uploads",
  );
  return row?.first == null ? null : row.first + KEPT_MS;
}

export const expiredUploads = ({ database }: Pick<Engine, "database">, now: number): string[] =>
  database
    .all<{ id: string }>("SELECT id FROM uploads WHERE touchedAtMs <= ?", now - KEPT_MS)
    .map(({ id }) => id);

/** One person's file, with all that they say of it: others get nothing for knowing a hash. */
const keyOf = (owner: string, request: InitUploadRequest): string =>
  createHash("sha256")
    .update(owner)
    .update(toBinary(InitUploadRequestSchema, request))
    .digest("base64url");

/** The same file, uploaded before by the same person. */
export function knownFile(
  { database }: Transaction,
  owner: string,
  request: InitUploadRequest,
): string | undefined {
  if (request.sha256.length === 0) return undefined;
  const sql = "SELECT file FROM known_files WHERE key = ?";
  return database.one<{ file: string }>(sql, keyOf(owner, request))?.file;
}

export function rememberFile({ database }: Transaction, { id, owner, request }: Upload): void {
  if (request.sha256.length === 0) return;
  const sql = "INSERT OR REPLACE INTO known_files (key, file) VALUES (?, ?)";
  database.run(sql, keyOf(owner, request), id);
}
