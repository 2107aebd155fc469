/*
 * Answers whether one person's settings let another do something, either as a boolean or by
 * throwing a refusal.
 */
import { PrivacyAudience, type UserSettings } from "@proto/ulmera/v1/domain/user_pb";
import { refuse } from "../core/refusals";
import type { Transaction } from "../core/transaction";

export type PrivacySetting = Extract<keyof UserSettings, `privacy${string}`>;

/**
 * `||` catches a missing row and the enum's zero value alike; both count as open to everybody.
 */
const ruleOf = (tx: Transaction, userId: string, setting: PrivacySetting): PrivacyAudience =>
  tx.tables.settings.get(userId)?.[setting] || PrivacyAudience.EVERYBODY;

/** Whether a person's setting lets the other one in. */
export function allows(
  tx: Transaction,
  userId: string,
  setting: PrivacySetting,
  otherId: string,
): boolean {
  const rule = ruleOf(tx, userId, setting);
  // The owner of the setting must hold the other as a contact; the reverse doesn't count.
  if (rule === PrivacyAudience.CONTACTS) return tx.tables.contacts.has(userId, otherId);
  return rule === PrivacyAudience.EVERYBODY;
}

export function requireAllowed(
  tx: Transaction,
  userId: string,
  setting: PrivacySetting,
  otherId: string,
): void {
  if (allows(tx, userId, setting, otherId)) return;
  // The rule travels with the refusal, so the caller can tell CONTACTS from NOBODY.
  throw refuse("user", "privacyRestricted", { rule: ruleOf(tx, userId, setting) });
}

/** Whether a person has blocked the other one. */
export const hasBlocked = (tx: Transaction, userId: string, otherId: string): boolean =>
  tx.tables.blocks.has(userId, otherId);
