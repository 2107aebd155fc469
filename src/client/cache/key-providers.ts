import { runAlone } from "@/identity/session/refresh-lock";
import { storageArrival } from "@/identity/tabs";
import { isDesktopApp } from "@/lib/desktop";
import { once } from "@/lib/once";
import { invokeDesktop } from "@/telemetry/invoke-desktop";
import { base64ToBytes, bytesToBase64 } from "./codecs";

/** Gives the 32 bytes that a user's cache is sealed with. */
export type CacheKeyProvider = {
  getRawKey(): Promise<Uint8Array>;
  /** Where the key is the system's, which may be locked now: the page's own in its place. */
  readonly spare?: SpareKey;
};

export type SpareKey = CacheKeyProvider & {
  /** There is no other key as long as this page lives. */
  isNeeded(): Promise<boolean>;
  /** Something may have been sealed with it. */
  readonly isMade: boolean;
};

const KEY_BYTES = 32;

/** Keeps the key in the browser's local storage: a page has no safer place. */
export class LocalCacheKeyProvider implements CacheKeyProvider {
  readonly #place: string;

  constructor(namespace: string) {
    this.#place = `ulmera-cache-key-${namespace}`;
  }

  get isMade(): boolean {
    return localStorage.getItem(this.#place) !== null;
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
 * On the desktop the system's own secret store keeps the key. It may be locked at one start and open at
 * the next, so what the page seals with its own key meanwhile lies apart.
 */
export function cacheKeyProvider(namespace: string): CacheKeyProvider {
  const local = new LocalCacheKeyProvider(namespace);
  if (!isDesktopApp) return local;
  const askSystem = once(async () => {
    const stored = await invokeDesktop("cache_key_get", { namespace }).catch(() => null);
    return typeof stored === "string" && stored ? base64ToBytes(stored) : null;
  });
  return {
    getRawKey: async () => (await askSystem()) ?? local.getRawKey(),
    spare: {
      getRawKey: () => local.getRawKey(),
      isNeeded: async () => (await askSystem()) === null,
      get isMade() {
        return local.isMade;
      },
    },
  };
}
