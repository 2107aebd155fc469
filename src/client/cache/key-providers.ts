import { runAlone } from "@/identity/session/refresh-lock";
import { storageArrival } from "@/identity/tabs";
import { isDesktopApp } from "@/lib/desktop";
import { once } from "@/lib/once";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { base64ToBytes, bytesToBase64 } from "./codecs";

/** Gives the 32 bytes that a user's cache is sealed with. */
export type CacheKeyProvider = { getRawKey(): Promise<Uint8Array> };

const KEY_BYTES = 32;

/** Keeps the key in the browser's local storage: a page has no safer place. */
export class LocalCacheKeyProvider implements CacheKeyProvider {
  readonly #place: string;

  constructor(namespace: string) {
    this.#place = `ulmera-cache-key-${namespace}`;
  }

  /** Tabs that sign in together have to find the same key: what one of them seals, all read. */
  async getRawKey(): Promise<Uint8Array> {
    return (
      this.#read() ??
      runAlone(this.#place, async () => this.#read() ?? this.#make(), storageArrival)
    );
  }

  #read(): Uint8Array | null {
    const stored = localStorage.getItem(this.#place);
    return stored ? base64ToBytes(stored) : null;
  }

  #make(): Uint8Array {
    const key = crypto.getRandomValues(new Uint8Array(KEY_BYTES));
    // Fails when it can't be kept: what is sealed with a lost key is lost too.
    localStorage.setItem(this.#place, bytesToBase64(key));
    return key;
  }
}

/**
 * On the desktop the system's own secret store keeps the key, if it has one. A store that is locked now
 * fails for as long as the page lives, which then keeps everything in memory: with another key it would
 * throw away what lies sealed on the disk.
 */
export function cacheKeyProvider(namespace: string): CacheKeyProvider {
  const local = new LocalCacheKeyProvider(namespace);
  if (!isDesktopApp) return local;
  const getRawKey = once(async () => {
    const stored = await invokeDesktop("cache_key_get", { namespace });
    return typeof stored === "string" && stored ? base64ToBytes(stored) : local.getRawKey();
  });
  return { getRawKey };
}
