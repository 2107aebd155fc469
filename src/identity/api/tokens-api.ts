/*
 * Groups the token calls: a payload is read on this side and at once, while the other methods hand
 * an entry of `iamApi.tokens` and their input to the inherited `ask` or `tell`.
 */
import { iamApi } from "../api-paths";
import type { IamOutcome, IamResult } from "../iam-error";
import { decodeJwt } from "../session/jwt";
import { ApiGroup } from "./api-group";

/** Questions about tokens. */
export class IamTokensApi extends ApiGroup {
  /** Reads the payload without asking the service, and without checking the signature. */
  decode(token: string): Record<string, unknown> | null {
    return decodeJwt(token);
  }

  introspect(token: string): Promise<IamResult<unknown>> {
    return this.ask(iamApi.tokens.introspect, { token });
  }

  revoke(input: { token?: string; sessionId?: string; reason?: string }): Promise<IamOutcome> {
    return this.tell(iamApi.tokens.revoke, input);
  }

  verify(token: string, audience?: string): Promise<IamResult<unknown>> {
    // Without an audience the key is still there, with the value undefined.
    return this.ask(iamApi.tokens.verify, { token, audience });
  }

  getCurrent(): Promise<IamResult<unknown>> {
    return this.ask(iamApi.tokens.getCurrent);
  }
}
