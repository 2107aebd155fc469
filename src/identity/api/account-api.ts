/*
 * Turns account actions of the signed-in user into requests for the operations under
 * `iamApi.account`, one request per call. Calls whose answer carries data go through the inherited
 * `ask`, and those where only success or failure matters go through `tell`. Nothing is kept
 * between calls, so where an action has two steps, such as an identity merge or an export, the
 * caller holds on to the id from the first step and passes it to the second.
 */
import { iamApi } from "../api-paths";
import type { IamOutcome, IamResult } from "../iam-error";
import type { IamUser } from "../session/session-record";
import { ApiGroup } from "./api-group";

const api = iamApi.account;

export type SessionRow = {
  id: string;
  device_name?: string | null;
  user_agent?: string | null;
  ip?: string | null;
  last_active_at?: string | null;
  current: boolean;
};

/**
 * `string & {}` admits other status values while editors still suggest the three literals, so code
 * that branches on `status` needs a default case.
 */
export type DeletionRecord = {
  /** "pending" while the deletion is scheduled. */
  status: "none" | "pending" | "cancelled" | (string & {});
  delete_at?: string | null;
  grace_days?: number;
};

export type DeletionProof = {
  password?: string;
  /** The token of a security flow that allowed it. */
  proofToken?: string;
};

type Code = { challengeId: string; code: string };
/**
 * `ask` infers `Data` from the return type declared on each method. Nothing in this class checks
 * it at run time, so a wrong type here misleads callers silently.
 */
type Answer<Data> = Promise<IamResult<Data>>;

/** The signed-in user's account: profile, sessions, address, deletion. */
export class IamAccountApi extends ApiGroup {
  readonly deletion = {
    get: (): Answer<DeletionRecord | null> => this.ask(api.getDeletion),
    request: (input: DeletionProof & { reason?: string } = {}): Answer<DeletionRecord> =>
      this.ask(api.requestDeletion, input),
    cancel: (input: DeletionProof = {}): Answer<DeletionRecord> =>
      this.ask(api.cancelDeletion, input),
  };

  getProfile(): Answer<{ user: IamUser }> {
    return this.ask(api.getProfile);
  }

  updateProfile(input: {
    name?: string;
    avatarUrl?: string | null;
    locale?: string;
    metadata?: Record<string, unknown>;
  }): Answer<{ user: IamUser }> {
    return this.ask(api.updateProfile, input);
  }

  getCapabilities(): Answer<{ capabilities: Record<string, unknown> }> {
    return this.ask(api.getCapabilities);
  }

  /**
   * Makes one request and does not follow `next_cursor`; a caller that wants more has to ask again
   * with its own query.
   */
  getActivity(
    query: object = {},
  ): Answer<{ data: unknown[]; next_cursor?: string | null; has_more?: boolean }> {
    return this.ask(api.getActivity, query);
  }

  startExport(): Answer<{ jobId: string }> {
    return this.ask(api.startExport);
  }

  /**
   * Takes the `jobId` from `startExport` and asks once, without waiting for the job. `downloadUrl`
   * can be null even when there is no error.
   */
  getExport(jobId: string): Answer<{ status: string; downloadUrl: string | null }> {
    return this.ask(api.getExport, { jobId });
  }

  getConsents(): Answer<{ consents: unknown[] }> {
    return this.ask(api.getConsents);
  }

  acceptConsents(accept: readonly { key: string; version: string }[]): Promise<IamOutcome> {
    return this.tell(api.acceptConsents, { accept });
  }

  listIdentities(): Answer<{ data: unknown[] }> {
    return this.ask(api.listIdentities);
  }

  unlinkIdentity(identityId: string): Promise<IamOutcome> {
    return this.tell(api.unlinkIdentity, { identityId });
  }

  startIdentityMerge(targetIdentifier: string): Answer<{ challengeId: string }> {
    return this.ask(api.startIdentityMerge, { targetIdentifier });
  }

  confirmIdentityMerge(input: Code): Answer<{ user: IamUser; identities: unknown[] }> {
    return this.ask(api.confirmIdentityMerge, input);
  }

  listSessions(): Answer<{ data: SessionRow[] }> {
    return this.ask(api.listSessions);
  }

  getCurrentSession(): Answer<{ session: SessionRow }> {
    return this.ask(api.getCurrentSession);
  }

  renameSession(sessionId: string, deviceName: string): Answer<{ session: SessionRow }> {
    return this.ask(api.renameSession, { sessionId, deviceName });
  }

  /**
   * The duration is passed on unconverted, so one day is 86400, not 86400000.
   */
  trustSession(sessionId: string, durationSeconds: number): Answer<{ session: SessionRow }> {
    return this.ask(api.trustSession, { sessionId, durationSeconds });
  }

  revokeSession(sessionId: string): Promise<IamOutcome> {
    return this.tell(api.revokeSession, { sessionId });
  }

  /** Saying nothing about the current session differs from saying that it ends too. */
  revokeAllSessions(exceptCurrent?: boolean): Answer<{ revokedCount: number }> {
    // The test is for undefined, not for falsiness: `revokeAllSessions()` sends no input, while
    // `revokeAllSessions(false)` sends `{ exceptCurrent: false }`.
    return this.ask(
      api.revokeAllSessions,
      exceptCurrent === undefined ? undefined : { exceptCurrent },
    );
  }

  checkPassword(password: string): Answer<unknown> {
    return this.ask(api.checkPassword, { password });
  }

  verifyPassword(password: string, challengeId?: string): Answer<unknown> {
    return this.ask(api.verifyPassword, { password, challengeId });
  }

  changeEmailStart(input: {
    email: string;
    redirectTo?: string;
    locale?: string;
  }): Answer<{ challenge_id?: string } | null> {
    // The address goes out under both `email` and `newEmail`: an input with `email` and `locale`
    // becomes `email`, `locale` and `newEmail`. `changePhoneStart` does the same with `phone` and
    // `newPhone`.
    return this.ask(api.changeEmailStart, { ...input, newEmail: input.email });
  }

  changeEmailVerify(input: {
    challengeId?: string;
    code?: string;
    token?: string;
  }): Answer<unknown> {
    return this.ask(api.changeEmailVerify, input);
  }

  changeEmailCancel(token: string): Promise<IamOutcome> {
    return this.tell(api.changeEmailCancel, { token });
  }

  changePhoneStart(input: { phone: string; channel?: string }): Answer<unknown> {
    return this.ask(api.changePhoneStart, { ...input, newPhone: input.phone });
  }

  changePhoneVerify(input: Code): Answer<unknown> {
    return this.ask(api.changePhoneVerify, input);
  }
}
