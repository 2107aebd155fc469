/*
 * Keeps the devices of each account and decides which are known and which are trusted. Registering
 * hands out a token and stores its hash; requests bring the token back, and `currentDevice` finds
 * the row by it. Signing in ties the session to that row or reports an incident, trust runs out by
 * time, and revoking a device also ends its sessions.
 */
import { dayMs } from "@/lib/durations";
import { newSecret, secretHash } from "../core/secrets";
import type { Transaction } from "../core/transaction";
import type { Ask } from "./ask";
import { IdentityError } from "./errors";
import { listLimit, reportIncident } from "./incidents";
import type { Handlers } from "./routes";
import { endSession, type SessionRow } from "./sessions";

/** Browsers and apps that a person has signed in with. `token` is a hash. */
export const deviceLayout = `
  CREATE TABLE devices (
    id TEXT PRIMARY KEY, account TEXT, token TEXT, name TEXT, revoked INTEGER DEFAULT 0,
    seenAtMs INTEGER, trustedUntilMs INTEGER
  ) WITHOUT ROWID;
  CREATE INDEX devices_of_account ON devices (account);
`;

/**
 * Per account, revoked ones included. With 201 rows, registering deletes the one seen longest ago:
 * OFFSET skips the 200 latest and LIMIT -1 takes all the rest.
 */
const MOST_DEVICES = 200;

/**
 * A row of `devices`: `revoked` is 0 or 1, and `trustedUntilMs` is null while no trust was given
 * or after it was taken back.
 */
type DeviceRow = {
  id: string;
  account: string;
  token: string;
  name: string;
  revoked: number;
  seenAtMs: number;
  trustedUntilMs: number | null;
};

/**
 * Token and account must both match, so a token means nothing for another account. Revoked rows
 * are left out, which ends recognition and trust together.
 */
function currentDevice(tx: Transaction, accountId: string, token: string): DeviceRow | undefined {
  return tx.database.one<DeviceRow>(
    "SELECT * FROM devices WHERE account = ? AND token = ? AND revoked = 0",
    accountId,
    secretHash(token),
  );
}

/** The device of the account that asks, if it's one. */
export const knownDevice = (tx: Transaction, accountId: string, token: string) =>
  currentDevice(tx, accountId, token)?.id;

/** Ties a new session to its device. An unfamiliar one is reported, unless it is the first. */
export function noteDevice(tx: Transaction, ask: Ask, accountId: string, sessionId: string): void {
  const device = currentDevice(tx, accountId, ask.deviceToken);
  if (device) {
    // Besides being shown in the list, this time keeps a device in use from being the first to be
    // forgotten.
    tx.database.run("UPDATE devices SET seenAtMs = ? WHERE id = ?", tx.now, device.id);
    tx.database.run("UPDATE sessions SET device = ? WHERE id = ?", device.id, sessionId);
  } else if (tx.database.one("SELECT id FROM devices WHERE account = ? LIMIT 1", accountId)) {
    // The query before this counts revoked rows too, so signing in from a revoked device is
    // reported as well. The session has no device until one is registered.
    reportIncident(tx, ask, accountId, "unfamiliar_device", sessionId);
  }
}

const trustMs = 30 * dayMs;

/** From now on the device signs in without further checks, for a month. */
export function trustDevice(tx: Transaction, accountId: string, deviceId: string): void {
  // The month counts from now, so trusting again renews it and doesn't add to it. A revoked device
  // or one of another account matches no row, and nothing happens.
  tx.database.run(
    "UPDATE devices SET trustedUntilMs = ? WHERE id = ? AND account = ? AND revoked = 0",
    tx.now + trustMs,
    deviceId,
    accountId,
  );
}

export function untrustDevices(tx: Transaction, accountId: string): void {
  // Devices stay known and their sessions go on; only the exemption from the second factor ends.
  tx.database.run("UPDATE devices SET trustedUntilMs = NULL WHERE account = ?", accountId);
}

/**
 * No device and no trust both count as 0, hence as untrusted. At the very millisecond of
 * `trustedUntilMs` trust is already over.
 */
export const isTrusted = (tx: Transaction, accountId: string, token: string): boolean =>
  (currentDevice(tx, accountId, token)?.trustedUntilMs ?? 0) > tx.now;

/**
 * Goes by the id, not by the token, so it also holds for a device other than the one that asks.
 */
export const ownsDevice = (tx: Transaction, accountId: string, deviceId: string): boolean =>
  tx.database.one(
    "SELECT id FROM devices WHERE id = ? AND account = ? AND revoked = 0",
    deviceId,
    accountId,
  ) !== undefined;

const isoTime = (ms: number | null) => (ms === null ? null : new Date(ms).toISOString());

function listDevices(tx: Transaction, ask: Ask) {
  // Rows hold hashes only, so the token of this request is hashed once to be compared with them.
  const current = secretHash(ask.deviceToken);
  const rows = tx.database.all<DeviceRow>(
    "SELECT * FROM devices WHERE account = ? ORDER BY seenAtMs DESC, id DESC LIMIT ?",
    ask.me,
    listLimit(ask),
  );
  // Revoked devices are listed too, and trust that has run out shows as null.
  return {
    data: rows.map(({ id, name, token, revoked, seenAtMs, trustedUntilMs }) => ({
      id,
      name,
      current: token === current,
      revoked: revoked === 1,
      last_seen_at: isoTime(seenAtMs),
      trusted_until: isoTime(trustedUntilMs && trustedUntilMs > tx.now ? trustedUntilMs : null),
    })),
  };
}

function registerDevice(tx: Transaction, ask: Ask) {
  const [id, token] = [tx.newId(), newSecret()];
  tx.database.run(
    "INSERT INTO devices (id, account, token, name, seenAtMs) VALUES (?, ?, ?, ?, ?)",
    id,
    ask.me,
    secretHash(token),
    ask.body.text("name"),
    tx.now,
  );
  // The session began before the device had a row, so it is tied here; revoking the device finds
  // its sessions by this column.
  tx.database.run("UPDATE sessions SET device = ? WHERE id = ?", id, ask.sessionId);
  // Those that nobody has used for longest are forgotten.
  tx.database.run(
    `DELETE FROM devices WHERE id IN
      (SELECT id FROM devices WHERE account = ? ORDER BY seenAtMs DESC, id DESC LIMIT -1 OFFSET ?)`,
    ask.me,
    MOST_DEVICES,
  );
  // The token leaves in clear here only; afterwards there is just its hash.
  return { id, device_token: token };
}

/** "untrust" takes the trust back; "revoke" also ends every session of the device. */
function updateDevice(tx: Transaction, ask: Ask) {
  const action = ask.body.text("action");
  if (action !== "revoke" && action !== "untrust") throw new IdentityError("invalid_request");
  const device = tx.database.one<DeviceRow>(
    "SELECT * FROM devices WHERE id = ? AND account = ?",
    ask.param("device_id"),
    ask.me,
  );
  if (!device) throw new IdentityError("not_found");
  // Both actions take the trust back, so revoking needs no step of its own for it.
  tx.database.run("UPDATE devices SET trustedUntilMs = NULL WHERE id = ?", device.id);
  const ended: string[] = [];
  if (action === "revoke") {
    tx.database.run("UPDATE devices SET revoked = 1 WHERE id = ?", device.id);
    // Read after the device is marked, within the same transaction, so its sessions end together
    // with it.
    const sessions = tx.database.all<SessionRow>(
      "SELECT * FROM sessions WHERE account = ? AND device = ?",
      ask.me,
      device.id,
    );
    for (const session of sessions) {
      endSession(tx, session);
      ended.push(session.id);
    }
  }
  // After "untrust" the list of ids is empty. `current` tells the page whether it has just changed
  // its own device.
  return { session_ids: ended, current: device.token === secretHash(ask.deviceToken) };
}

export const deviceHandlers: Handlers = {
  security: {
    listDevices: (ask) => ask.look((tx) => listDevices(tx, ask)),
    registerDevice: (ask) => ask.transact((tx) => registerDevice(tx, ask)),
    updateDevice: (ask) => ask.transact((tx) => updateDevice(tx, ask)),
  },
};
