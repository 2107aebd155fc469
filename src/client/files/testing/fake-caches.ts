/**
 * Keeps response caches in memory for tests. `FakeCaches` hands out one `FakeCache` per name, made
 * when it is first opened. Each of these maps an address to a blob and headers: a response is
 * taken apart when it is put and built again when it matches.
 */
type Entry = { blob: Blob; headers: Headers };

/** As much of the browser's response cache as the blob cache uses. */
export class FakeCaches {
  readonly #caches = new Map<string, FakeCache>();

  async open(name: string): Promise<FakeCache> {
    const cache = this.#caches.get(name) ?? new FakeCache();
    this.#caches.set(name, cache);
    return cache;
  }

  async delete(name: string): Promise<boolean> {
    return this.#caches.delete(name);
  }

  /** The addresses of all entries, and when each was used last. */
  ages(): Record<string, number> {
    // Entries of all caches are merged by address, so one held by two caches shows its age from
    // the later cache in the map.
    const entries = [...this.#caches.values()].flatMap(({ entries }) => [...entries]);
    return Object.fromEntries(
      entries.map(([url, { headers }]) => [url, Number(headers.get("X-Last-Access"))]),
    );
  }
}

class FakeCache {
  readonly entries = new Map<string, Entry>();

  async put(url: string, response: Response): Promise<void> {
    this.entries.set(url, { headers: response.headers, blob: await response.blob() });
  }

  async match(request: string | { url: string }): Promise<Response | undefined> {
    const entry = this.entries.get(typeof request === "string" ? request : request.url);
    // A body can be read only once, so each match gets a Response of its own around the kept blob.
    return entry && new Response(entry.blob, { headers: entry.headers });
  }

  async delete(request: string | { url: string }): Promise<boolean> {
    return this.entries.delete(typeof request === "string" ? request : request.url);
  }

  async keys(): Promise<{ url: string }[]> {
    return [...this.entries.keys()].map((url) => ({ url }));
  }
}
