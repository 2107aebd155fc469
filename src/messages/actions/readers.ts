import { clientValue } from "@/client/client-value";
import { ulmera } from "@/client/current-client";
import { perClient } from "@/derived/per-client";
import { dayMs } from "@/lib/durations";
import { TableStore } from "@/lib/store/table-store";
import { pageLog } from "@/telemetry/page-log";
import { UlmeraError } from "@/wire/ulmera-error";

/** For so long the service tells who has read a message. */
export const READERS_WINDOW_MS = 7 * dayMs;

type Readers =
  | { readonly status: "loading" }
  | { readonly status: "ready"; readonly userIds: readonly string[] }
  /** For good. */
  | { readonly status: "unavailable" };

export type MessageKey = { readonly timelineId: string; readonly msgId: bigint };

export const readersKey = ({ timelineId, msgId }: MessageKey): string => `${timelineId}:${msgId}`;

/** By `readersKey`: who has read the messages whose menu was opened. */
export const readersStore = perClient(() => new TableStore<Readers>());

/** The message whose readers are listed. */
export const readersDialogStore = clientValue<MessageKey | null>(null);
export const openReadersDialog = (message: MessageKey): void => readersDialogStore.set(message);
export const closeReadersDialog = (): void => readersDialogStore.set(null);

type Facts = {
  readonly isOwn: boolean;
  /** A group, a forum's topic, but no channel. */
  readonly isGroup: boolean;
  readonly msgId: bigint;
  readonly createdAtMs: bigint;
};

export const canLoadReaders = (facts: Facts, nowMs = Date.now()): boolean =>
  facts.isOwn &&
  facts.isGroup &&
  facts.msgId > 0n &&
  nowMs - Number(facts.createdAtMs) <= READERS_WINDOW_MS;

/** Asks anew each time; what is known stays until the answer comes. */
export async function loadMessageReaders(message: MessageKey): Promise<void> {
  const client = ulmera();
  const readers = readersStore(client);
  const key = readersKey(message);
  const known = readers.get(key);
  if (known?.status === "unavailable") return;
  if (!known) readers.setKey(key, { status: "loading" });
  try {
    const { timelineId, msgId } = message;
    const userIds = await client.timeline.listMessageReaders(timelineId, msgId);
    readers.setKey(key, { status: "ready", userIds });
  } catch (error) {
    const { scope, kind } = UlmeraError.from(error);
    if (scope === "timeline" && kind === "readersUnavailable") {
      readers.setKey(key, { status: "unavailable" });
      return;
    }
    pageLog("web", "warn", "[readers] load failed", { err: String(error) });
    readers.delKey(key);
  }
}
