import type { UserSettings } from "@proto/ulmera/v1/domain/user_pb";
import { clientAtom, ulmera } from "@/client/current-client";
import { isRecord } from "@/lib/is-record";
import { OneByOne } from "@/lib/one-by-one";
import { parseJson } from "@/lib/parse-json";
import { derived } from "@/lib/store/derived";
import { type Readable, ValueStore } from "@/lib/store/value-store";
import { perClient } from "../per-client";

/**
 * What the app itself keeps in the user's settings, for all their devices. Each part of it belongs
 * to somebody; a change leaves alone what it doesn't know.
 */
export type SettingsBlob = Readonly<Record<string, unknown>>;
export type BlobChange = (blob: SettingsBlob) => SettingsBlob;

type Write = (app: Uint8Array) => Promise<void>;

const noBlob: SettingsBlob = {};

/** Whatever isn't an object counts as an empty one. */
function parseBlob(settings: UserSettings | null): SettingsBlob {
  const blob = parseJson(new TextDecoder().decode(settings?.app));
  return isRecord(blob) ? blob : noBlob;
}

type Unsaved = {
  readonly change: BlobChange;
  /** The request that takes it along. */
  request?: Promise<void>;
  /** It was answered: the change counts until the settings that come of it are there. */
  isAnswered?: boolean;
};

const blobOf = perClient(({ settings }) => {
  const unsaved = new ValueStore<readonly Unsaved[]>([]);
  const blob = derived(() =>
    unsaved.get().reduce((changed, { change }) => change(changed), parseBlob(settings.get())),
  );
  const forgetAnswered = () => unsaved.set(unsaved.get().filter(({ isAnswered }) => !isAnswered));
  settings.listen(forgetAnswered);

  /** In the first seconds nobody knows what is stored: a change would delete the rest. */
  const isKnown = () =>
    new Promise<void>((resolve) => {
      if (settings.get()) return resolve();
      const stop = settings.listen(() => {
        stop();
        resolve();
      });
    });

  const send = async (changes: readonly Unsaved[], write: Write) => {
    const before = settings.get();
    try {
      await write(new TextEncoder().encode(JSON.stringify(blob.get())));
    } finally {
      for (const one of changes) one.isAnswered = true;
      // Another tab may hear of the new settings later than of the answer.
      if (settings.get() !== before) forgetAnswered();
    }
  };
  const saves = new OneByOne();
  const update = (change: BlobChange, write: Write) => {
    const own: Unsaved = { change };
    unsaved.set([...unsaved.get(), own]);
    return saves.run(async () => {
      await isKnown();
      if (!own.request) {
        const request = send(unsaved.get(), write);
        for (const one of unsaved.get()) one.request ??= request;
      }
      await own.request;
    });
  };
  return { blob, update };
});

/** The blob as the user left it, whatever of it is still on its way. */
export const settingsBlob: Readable<SettingsBlob> = derived(() => {
  const client = clientAtom.get();
  return client ? blobOf(client).blob.get() : noBlob;
});

/**
 * The one way to change the blob: seen at once, saved one after another, each on top of what is
 * stored by then. `change` may run more than once. Fails when it couldn't be saved; it is seen until
 * the service sends other settings.
 */
export function updateSettingsBlob(change: BlobChange): Promise<void> {
  const client = ulmera();
  return blobOf(client).update(change, (app) => client.users.updateSettings({ app }));
}
