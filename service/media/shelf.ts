import { createHash, randomBytes } from "node:crypto";
import { createReadStream } from "node:fs";
import { mkdir, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { create, type MessageInitShape } from "@bufbuild/protobuf";
import { type MediaFile, MediaFileSchema } from "@proto/ulmera/v1/domain/media_pb";
import { type InitUploadRequest, InitUploadRequestSchema } from "@proto/ulmera/v1/rpc/media_pb";
import { SingleFlight } from "@/lib/single-flight";
import type { Engine } from "../core/engine";
import { idOf } from "../core/ids";
import { badUpload } from "../core/refusals";
import type { Disk } from "./disk";
import { endUpload, rememberFile, startUpload, type Upload } from "./uploads";
import { makeVariants } from "./variants";

/** Turns what was uploaded into files with their smaller versions. */
export class Shelf {
  readonly #engine: Engine;
  readonly #disk: Disk;
  readonly #completing = new SingleFlight<MediaFile>();

  constructor(engine: Engine, disk: Disk) {
    this.#engine = engine;
    this.#disk = disk;
  }

  /** An upload whose parts are all there becomes a file, which keeps its id. */
  complete(upload: Upload): Promise<MediaFile> {
    return this.#completing.run(upload.id, () => this.#complete(upload));
  }

  /** Stores a file that the service itself brings along. */
  async store(
    owner: string,
    bytes: Uint8Array,
    described: MessageInitShape<typeof InitUploadRequestSchema>,
  ): Promise<MediaFile> {
    const size = BigInt(bytes.length);
    const request = create(InitUploadRequestSchema, { ...described, size });
    const id = this.#engine.transact((tx) => startUpload(tx, owner, request));
    await this.#writeOriginal(id, bytes);
    return this.complete({ id, owner, request });
  }

  async #complete(upload: Upload): Promise<MediaFile> {
    const { id, request } = upload;
    const { mime, size, fileName, image, video, audio } = request;
    const folder = this.#disk.uploadFolder(id);
    if (size === 0n) await this.#writeOriginal(id, new Uint8Array()); // It came without any part.
    await checkContent(join(folder, "original"), request);
    const variants = await makeVariants(folder, request);
    await this.#disk.keep(id, ["original", ...variants.map(({ kind }) => kind)]);
    const file = create(MediaFileSchema, {
      id: idOf(id),
      accessToken: randomBytes(32),
      ...{ fileName, image, video, audio, mime, size, variants },
    });
    const isWanted = this.#engine.transact((tx) => {
      if (!endUpload(tx, id)) return false;
      tx.tables.files.put(file);
      rememberFile(tx, upload);
      return true;
    });
    if (isWanted) return file;
    await this.#disk.remove(id);
    throw badUpload("the upload was given up");
  }

  async #writeOriginal(id: string, bytes: Uint8Array): Promise<void> {
    const folder = this.#disk.uploadFolder(id);
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, "original"), bytes);
  }
}

/** Refuses what isn't as long as announced, or another content. */
async function checkContent(path: string, { size, sha256 }: InitUploadRequest): Promise<void> {
  const stored = await stat(path).catch(() => null); // Gone when the upload was given up.
  const isWhole = stored?.size === Number(size);
  if (!isWhole || (sha256.length > 0 && !(await hashOf(path)).equals(sha256))) {
    throw badUpload("the content isn't what was announced");
  }
}

async function hashOf(path: string): Promise<Buffer> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest();
}
