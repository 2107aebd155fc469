import { dayMs } from "@/lib/durations";
import { once } from "@/lib/once";
import { ValueStore } from "@/lib/store/value-store";
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { DeletionProof, DeletionRecord } from "./api/account-api";
import type { IamResult } from "./iam-error";
import { currentSession, iamClient } from "./identity";

export type AccountDeletionStatus = DeletionRecord;

/** Whether and when the signed-in user's account goes; null while nobody knows. */
export const accountDeletion = new ValueStore<AccountDeletionStatus | null>(null);

export const isDeletionScheduled = (status: AccountDeletionStatus | null): boolean =>
  status?.status === "pending" && Boolean(status.delete_at);

/** Days that are left, the last one begun; 0 once the time has come. */
export function daysUntil(time: string | null | undefined, now = Date.now()): number {
  const leftMs = time ? Date.parse(time) - now : 0;
  return leftMs > 0 ? Math.ceil(leftMs / dayMs) : 0;
}

const userId = () => currentSession.get()?.user.id;

/**
 * Asks anew. The answer counts only for the user who was signed in when it was asked for; without one
 * stays what was known.
 */
export async function refreshAccountDeletion(): Promise<void> {
  const asking = userId();
  try {
    const { data } = await iamClient.account.deletion.get();
    if (data && userId() === asking) accountDeletion.set(data);
  } catch (error) {
    appTelemetry.capture(error, { handled: true, groupKey: "account.deletion.refresh" });
  }
}

/** Knows from now on what becomes of the account of whoever is signed in. */
export const watchAccountDeletion = once((): void => {
  let knownFor: string | undefined;
  iamClient.auth.onAuthStateChange((event, session) => {
    const isSomebodyElse = session?.user.id !== knownFor;
    knownFor = session?.user.id;
    if (isSomebodyElse) accountDeletion.set(null);
    if (session && (isSomebodyElse || event === "SIGNED_IN")) void refreshAccountDeletion();
  });
});

type Change = (proof: DeletionProof) => Promise<IamResult<DeletionRecord>>;

const changeWith =
  (change: Change) =>
  async ({ password, proofToken }: DeletionProof): Promise<IamResult<DeletionRecord>> => {
    const result = await change({ password: password || undefined, proofToken });
    if (result.data) accountDeletion.set(result.data);
    return result;
  };

export const requestAccountDeletion = changeWith(iamClient.account.deletion.request);
export const cancelAccountDeletion = changeWith(iamClient.account.deletion.cancel);
