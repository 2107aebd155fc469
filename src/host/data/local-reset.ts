import { existsSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "@/lib/message-of";
import type { Host } from "../context";
import { handleIpc } from "../messages";
import { restartNow } from "../restart";
import type { StorageKind } from "../toolkit/types/session";
import { prefsFile } from "./prefs";
import type { SessionGuard } from "./session-guard";

export const framePrefsFile = "frame-prefs.json";

/** Local storage holds the session: the page empties the rest of it itself, at its next start. */
const allButSession: StorageKind[] = [
  "cookies",
  "filesystem",
  "indexdb",
  "shadercache",
  "serviceworkers",
  "cachestorage",
];

/** The file that reminds the page of it. No flag: the program may start anew in between. */
const storageResetMarkerPath = ({ userData }: Host) =>
  join(userData, "pending-local-storage-reset");

const isCacheKey = (name: string) => name.startsWith("cache-key-") && name.endsWith(".bin");

/**
 * Forgets what pages have stored, and what the host remembers of the user. A step that fails is
 * logged, and the others follow: without them the program might never start again.
 */
export async function performLocalReset(
  host: Host,
  guard: SessionGuard,
  { keepAuth }: { readonly keepAuth: boolean },
): Promise<void> {
  const { userData, toolkit, log } = host;
  const session = toolkit.session.defaultSession;
  const tried = async (what: string, step: () => unknown) => {
    try {
      await step();
    } catch (error) {
      log("runtime", "warn", `Failed to ${what}: ${messageOf(error)}`);
    }
  };
  await tried("clear storage", () =>
    session.clearStorageData(keepAuth ? { storages: allButSession } : undefined),
  );
  if (keepAuth)
    await tried("mark localStorage reset", () => writeFileSync(storageResetMarkerPath(host), ""));
  await tried("clear cache", () => session.clearCache());

  const files = [prefsFile, framePrefsFile];
  await tried("list userData for reset", () => {
    files.push(...readdirSync(userData).filter(isCacheKey));
  });
  for (const file of files) {
    await tried(`remove ${file}`, () => rmSync(join(userData, file), { force: true }));
  }
  guard.resetSessionGuard();
}

/**
 * Whether a loading page still owes a reset. Yes only once the reminder is gone: a page that empties itself
 * at every start would be worse.
 */
function consumeLocalStorageReset(host: Host): boolean {
  const marker = storageResetMarkerPath(host);
  try {
    if (!existsSync(marker)) return false;
    rmSync(marker);
    return true;
  } catch (error) {
    const message = `Failed to consume localStorage reset: ${messageOf(error)}`;
    host.log("runtime", "warn", message);
    return false;
  }
}

/** Empties everything at the user's wish, and lets a loading page ask whether it owes a reset. */
export function offerLocalReset(host: Host, guard: SessionGuard): void {
  const { toolkit, log } = host;
  handleIpc(host, "drop_local_cache", async () => {
    log("runtime", "warn", "Manual local data reset requested (Settings → About)");
    await performLocalReset(host, guard, { keepAuth: false });
    restartNow(host);
  });
  toolkit.ipcMain.on("consume_local_storage_reset", (question) => {
    // The page asks so early that its frame may still have the address of the last one.
    const isFromFrame = Boolean(question.senderFrame?.parent);
    question.returnValue = !isFromFrame && consumeLocalStorageReset(host);
  });
}
