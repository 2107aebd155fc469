/*
 * Creates, lists and revokes invitations. `create` and `list` also return the quota, but `revoke`
 * yields only an outcome, so the quota after a revocation has to be fetched with `list`.
 */
import { iamApi } from "../api-paths";
import type { IamOutcome, IamResult } from "../iam-error";
import { ApiGroup } from "./api-group";

/**
 * `id` may be absent although `revoke` needs one, so check it first.
 */
export type IamInvite = { id?: string; invite_token: string; email?: string | null };
export type InviteQuota = { cap: number; used: number; left: number };

/** Invitations of friends by e-mail. */
export class IamInvitesApi extends ApiGroup {
  create(input: {
    email: string;
    redirectTo?: string;
  }): Promise<IamResult<{ invite: IamInvite; quota: InviteQuota }>> {
    return this.ask(iamApi.invites.create, input);
  }

  list(): Promise<IamResult<{ invites: IamInvite[]; quota: InviteQuota }>> {
    return this.ask(iamApi.invites.list);
  }

  revoke(inviteId: string): Promise<IamOutcome> {
    return this.tell(iamApi.invites.revoke, { inviteId });
  }
}
