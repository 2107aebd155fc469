import { isRecord } from "@/lib/is-record";
import { PersistedValue } from "@/lib/store/persisted-value";

/** What brings a guest back into the call after a reload, as the same person. */
export type GuestCallSession = {
  /** Lets the holder in. It must never leave the tab. */
  readonly token: string;
  readonly selfId: string;
  readonly timelineId: string;
  readonly displayName: string;
};

const fields = ["token", "selfId", "timelineId", "displayName"] as const;

export function parseGuestCallSession(text: string | null): GuestCallSession | null {
  try {
    const stored: unknown = JSON.parse(text ?? "null");
    const isWhole =
      isRecord(stored) &&
      fields.every((field) => typeof stored[field] === "string" && stored[field] !== "");
    return isWhole ? (stored as GuestCallSession) : null;
  } catch {
    return null;
  }
}

/** Each link has a guest of its own. */
const keyOf = (secret: string) => `ulmera:guest-call:${secret}`;

/** Without storage a reload asks for the name again. */
function withStorage<Result>(use: (storage: Storage) => Result): Result | null {
  try {
    return use(sessionStorage);
  } catch {
    return null;
  }
}

export const readGuestCallSession = (secret: string): GuestCallSession | null =>
  parseGuestCallSession(withStorage((storage) => storage.getItem(keyOf(secret))));

export const saveGuestCallSession = (secret: string, session: GuestCallSession): void =>
  void withStorage((storage) => storage.setItem(keyOf(secret), JSON.stringify(session)));

export const clearGuestCallSession = (secret: string): void =>
  void withStorage((storage) => storage.removeItem(keyOf(secret)));

const guestName = new PersistedValue<string>("ulmera:guest-name", {
  parse: (text) => text ?? "",
  format: String,
});

/** The name that a guest had last in this browser. */
export const readGuestName = (): string => guestName.get();
export const saveGuestName = (name: string): void => guestName.set(name);
