import { randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "@/lib/is-record";
import type { Host } from "../context";
import { handleIpc } from "../messages";

/**
 * Keeps the keys of the pages' offline caches, sealed by the system. Null while the system's key store
 * is locked or gone: the page then keeps what it has under a key of its own.
 */
export function keepCacheKeys(host: Host): void {
  const { safeStorage } = host.toolkit;
  handleIpc(host, "cache_key_get", (data) => {
    if (!isRecord(data) || typeof data.namespace !== "string") {
      throw new Error("cache_key_get needs a namespace");
    }
    if (!safeStorage.isEncryptionAvailable()) return null;
    const safe = data.namespace.replace(/[^\w-]/g, "_");
    const file = join(host.userData, `cache-key-${safe}.bin`);
    try {
      if (existsSync(file)) return safeStorage.decryptString(readFileSync(file));
      const key = randomBytes(32).toString("base64");
      writeFileSync(file, safeStorage.encryptString(key), { mode: 0o600 });
      return key;
    } catch (error) {
      console.error("[cache-key] failed, falling back to web provider", error);
      return null;
    }
  });
}
