/* One outbox has a database for each collector, so that records of one never reach another. */

const prefix = "skelwin.outbox.v1.";

export async function outboxDatabaseName(outbox: string, url: string): Promise<string> {
  const address = new TextEncoder().encode(new URL(url, location.href).href);
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", address));
  const digits = Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return `${prefix}${outbox}.${digits}`;
}

const deleteDatabase = (name: string) =>
  new Promise<void>((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = () => resolve();
    request.onerror = () => reject(new Error("telemetry outbox deletion failed"));
    request.onblocked = () => reject(new Error("telemetry outbox deletion blocked"));
  });

/** Deletes what an outbox holds, for whichever collector. */
export async function deleteErrorOutboxDatabases(outbox: string): Promise<void> {
  const databases = await indexedDB.databases();
  const owned = databases.flatMap(({ name = "" }) =>
    name.startsWith(`${prefix}${outbox}.`) &&
    /^[\da-f]{64}$/.test(name.slice(prefix.length + outbox.length + 1))
      ? name
      : [],
  );
  await Promise.all(owned.map(deleteDatabase));
}
