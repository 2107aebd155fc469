import { rmSync } from "node:fs";
import { mkdir, open, rename, rm } from "node:fs/promises";
import { join } from "node:path";

/** The folders of files: one per file, with the original and its smaller versions. */
export class Disk {
  readonly #root: string;

  constructor(root: string) {
    this.#root = root;
  }

  /** Where a file grows until it is whole. */
  uploadFolder(id: string): string {
    return join(this.#root, "uploads", id);
  }

  fileFolder(id: string): string {
    return join(this.#root, "files", id);
  }

  /** Moves a whole file to its place. It is there for good when this is done. */
  async keep(id: string, names: readonly string[]): Promise<void> {
    const folder = this.uploadFolder(id);
    for (const name of names) await sync(join(folder, name), "r+");
    await syncFolder(folder);
    const files = join(this.#root, "files");
    await mkdir(files, { recursive: true });
    await rename(folder, this.fileFolder(id));
    await syncFolder(files);
  }

  /** Removes all files, and nothing else that lies beside them. */
  clear(): void {
    for (const name of ["uploads", "files"]) {
      rmSync(join(this.#root, name), { recursive: true, force: true });
    }
  }

  async remove(id: string): Promise<void> {
    for (const folder of [this.uploadFolder(id), this.fileFolder(id)]) {
      await rm(folder, { recursive: true, force: true });
    }
  }
}

async function sync(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

async function syncFolder(path: string): Promise<void> {
  // Windows has no such thing and doesn't open folders.
  if (process.platform !== "win32") await sync(path, "r");
}
