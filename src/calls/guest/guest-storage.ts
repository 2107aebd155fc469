import { isRecord } from "@/lib/is-record";
import { parseJson } from "@/lib/parse-json";
import { tabTexts } from "@/lib/store/kept-texts";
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
  const stored = parseJson(text);
  const isWhole =
    isRecord(stored) &&
    fields.every((field) => typeof stored[field] === "string" && stored[field] !== "");
  return isWhole ? (stored as GuestCallSession) : null;
}

/** Each link has a guest of its own. Without storage a reload asks for the name again. */
const keyOf = (secret: string) => `ulmera:guest-call:${secret}`;

export const readGuestCallSession = (secret: string): GuestCallSession | null =>
  parseGuestCallSession(tabTexts.read(keyOf(secret)));

export const saveGuestCallSession = (secret: string, session: GuestCallSession): void =>
  tabTexts.write(keyOf(secret), JSON.stringify(session));

export const clearGuestCallSession = (secret: string): void => tabTexts.write(keyOf(secret), null);

/** Who has asked to be let in while the page lacked code for it, and so may have to begin anew. */
const waitingKeyOf = (secret: string) => `ulmera:guest-call-waiting:${secret}`;

export const readWaitingGuest = (secret: string): string | null =>
  tabTexts.read(waitingKeyOf(secret));

export const saveWaitingGuest = (secret: string, name: string | null): void =>
  tabTexts.write(waitingKeyOf(secret), name);

const guestName = new PersistedValue<string>("ulmera:guest-name", {
  parse: (text) => text ?? "",
  format: String,
});

/** The name that a guest had last in this browser. */
export const readGuestName = (): string => guestName.get();
export const saveGuestName = (name: string): void => guestName.set(name);
