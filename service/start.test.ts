import { once } from "node:events";
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { sentenceOf } from "./core/start-problem";
import { parseOptions } from "./options";
import { startService } from "./service";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ulmera-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** What the console says of a start that comes to nothing. */
async function complaintOf(...args: string[]): Promise<string | null> {
  try {
    const options = parseOptions(["--port", "0", "--seed", "empty", ...args], folder);
    await (await startService(options, folder)).stop();
    return "";
  } catch (error) {
    return sentenceOf(error);
  }
}

test("whoever starts the service wrongly gets a sentence", async () => {
  expect(await complaintOf("--colour", "red")).toMatch(/^Unknown option '--colour'.*--port/);
  expect(await complaintOf("--seed", "tulips")).toContain('not "tulips"');
  expect(await complaintOf("--port", "http")).toContain('not "http"');
  expect(await complaintOf("--data", join(folder, "a\0"))).toContain("can't be used");
  writeFileSync(join(folder, "ulmera.db"), "no database ".repeat(1000));
  expect(await complaintOf()).toContain("damaged");
  writeFileSync(join(folder, "ulmera.db"), "");
  expect(await complaintOf()).toBe("");
});

test("a folder that can't be written to is refused, empty or not", async () => {
  const own = process.geteuid?.() ?? 0;
  // Root may write everywhere.
  const begin = async () => {
    chmodSync(folder, 0o555);
    if (own === 0) process.seteuid?.(65534);
    const complaint = await complaintOf();
    if (own === 0) process.seteuid?.(own);
    chmodSync(folder, 0o755);
    return complaint;
  };
  expect(await begin()).toContain(`may not write to ${folder}`);
  expect(await complaintOf()).toBe("");
  expect(await begin()).toContain(`may not write to ${folder}`);
});

test("a start that finds its port taken leaves nothing behind", async () => {
  const other = createServer().listen(0, "127.0.0.1");
  await once(other, "listening");
  const { port } = other.address() as AddressInfo;
  const data = join(folder, "new");
  expect(await complaintOf("--port", `${port}`, "--data", data)).toContain("port is taken");
  expect(existsSync(data)).toBe(false);
  other.close();
});

test("a folder with other things in it stays as it is", async () => {
  const photo = join(folder, "media", "photo.jpg");
  mkdirSync(join(folder, "media"));
  writeFileSync(photo, "");
  expect(await complaintOf()).toContain("holds something else");
  expect(existsSync(join(folder, "lock.db"))).toBe(false);
  // Even beside our own database, only our own files go with the data.
  writeFileSync(join(folder, "ulmera.db"), "");
  expect(await complaintOf()).toBe("");
  expect(existsSync(photo)).toBe(true);
});
