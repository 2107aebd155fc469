import type { IamClient } from "@/identity/iam-client";
import { doublingDelay } from "@/lib/back-off";
import { appTelemetry } from "@/telemetry/app-telemetry";
import type { AuthLostReason } from "@/wire/interceptors/auth";
import type { Notify } from "../tasks/notices";
import type { AuthAdapter } from "./auth-adapter";
import { watchOwnSignOuts } from "./own-sign-outs";

/** After so long without a refusal the next one is handled at once. */
export const PASS_REJECT_QUIET_MS = 600_000;
const SHORTEST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 300_000;

export type PassRejectionOptions = {
  refreshSession(): Promise<unknown>;
  getSelfId(): string | null;
  onRejected(reason: AuthLostReason): void;
  /** The identity service has ended the session too. */
  onSessionEnded(reason: AuthLostReason): void | Promise<void>;
  onError(error: unknown): void;
  now?: () => number;
  sleep?: (ms: number) => Promise<void>;
};

/**
 * Handles a pass that the service refuses: asks for a new one, after pauses that grow while refusals
 * keep coming. One refusal at a time; those that come meanwhile are about the same pass.
 */
export function createPassRejectionHandler(options: PassRejectionOptions) {
  const { refreshSession, getSelfId, onRejected, onSessionEnded, onError } = options;
  const now = options.now ?? Date.now;
  const sleep = options.sleep ?? ((ms) => new Promise<void>((done) => setTimeout(done, ms)));
  let isBusy = false;
  let earlierRuns = 0;
  let lastRunAt = Number.NEGATIVE_INFINITY;

  return async (reason: AuthLostReason): Promise<void> => {
    if (isBusy) return;
    isBusy = true;
    const userId = getSelfId();
    try {
      if (now() - lastRunAt > PASS_REJECT_QUIET_MS) earlierRuns = 0;
      if (earlierRuns > 0) {
        await sleep(doublingDelay(earlierRuns - 1, SHORTEST_PAUSE_MS, LONGEST_PAUSE_MS));
      }
      earlierRuns++;
      lastRunAt = now();
      // Signed out meanwhile: a session that the user ended wasn't taken from them.
      if (userId === null || getSelfId() !== userId) return;
      onRejected(reason);
      await refreshSession();
      if (getSelfId() === null) await onSessionEnded(reason);
    } catch (error) {
      onError(error);
    } finally {
      isBusy = false;
    }
  };
}

/** How long another tab may take to say that the user signs out there. */
const PATIENCE_MS = 1000;

/** The same for the session of the page. */
export function appPassRejectionHandler(
  iam: Pick<IamClient, "auth">,
  auth: AuthAdapter,
  notify: Notify,
) {
  const isOwnSignOut = watchOwnSignOuts(iam);
  return createPassRejectionHandler({
    refreshSession: () => iam.auth.refreshSession(),
    // The service refuses the pass of a user who signs out before their session has ended here.
    getSelfId: () => (iam.auth.isSigningOut ? null : auth.getSelfId()),
    onRejected: (reason) => appTelemetry.event("auth.pass.rejected", { reason }),
    async onSessionEnded(reason) {
      await new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
      if (isOwnSignOut() || auth.getSelfId() !== null) return;
      appTelemetry.event("auth.session.lost", { reason });
      const error = new Error(`session ended by IAM (${reason})`);
      appTelemetry.capture(error, { handled: true, groupKey: "auth.session.lost" });
      notify({ kind: "sessionEnded", reason });
    },
    onError: (error) =>
      appTelemetry.capture(error, { handled: true, groupKey: "auth.pass.rejected" }),
  });
}
