/*
 * Reads and decides device codes, interactions and grants. Reads go straight through `ask`, while
 * writes pass through `#write`, which adds a CSRF token as a header, and `#writeOnly` then drops
 * the data where only the outcome counts. The writes of an instance share one token cache, filled
 * on first need and emptied when the service refuses the token. Passing a cache to the constructor
 * lets several users share the same token.
 */
import { SingleFlight } from "@/lib/single-flight";
import { type ApiOperation, iamApi } from "../api-paths";
import type { IamHttpClient } from "../http-client";
import type { IamOutcome, IamResult } from "../iam-error";
import { type OperationInput, operationResult } from "../operation";
import { ApiGroup } from "./api-group";

type Answer = Promise<IamResult<unknown>>;

/** Holds the token that proves that a write comes from this page. */
export type CsrfTokenCache = {
  /** The held token, or one fetched for everybody who is asking meanwhile. */
  get(): Promise<string | undefined>;
  /** Forgets a token that was refused, unless it has been replaced meanwhile. */
  drop(refused: string | undefined): void;
};

export function createCsrfTokenCache(
  client: IamHttpClient,
  headers: () => Record<string, string>,
): CsrfTokenCache {
  const fetches = new SingleFlight<string | undefined>();
  let held: string | undefined;
  // An error is not reported from here: without data the token is undefined, nothing is held, and
  // the next `get` fetches again.
  const fetchToken = async () => {
    const answer = await client.ask(iamApi.oidc.getCsrfToken, undefined, headers());
    const { data } = operationResult<{ csrf_token?: string }>(iamApi.oidc.getCsrfToken, answer);
    // `||` also turns an empty token into undefined; `get` uses `??` and would otherwise keep
    // handing out the empty one.
    held = data?.csrf_token || undefined;
    return held;
  };
  return {
    get: async () => held ?? fetches.run("", fetchToken),
    drop: (refused) => {
      // Say two writes are refused with token A. The first drops A and fetches B; when the second
      // then drops A, B is held and stays.
      if (held === refused) held = undefined;
    },
  };
}

/** Sign-ins of other sites and devices with the user's account. */
export class IamOidcApi extends ApiGroup {
  readonly #csrf: CsrfTokenCache;

  constructor(
    client: IamHttpClient,
    headers: () => Record<string, string>,
    csrf: CsrfTokenCache = createCsrfTokenCache(client, headers),
  ) {
    super(client, headers);
    this.#csrf = csrf;
  }

  getDevice(userCode: string): Answer {
    return this.ask(iamApi.oidc.getDevice, { userCode });
  }

  approveDevice(userCode: string): Promise<IamOutcome> {
    return this.#writeOnly(iamApi.oidc.approveDevice, { userCode });
  }

  denyDevice(userCode: string): Promise<IamOutcome> {
    return this.#writeOnly(iamApi.oidc.denyDevice, { userCode });
  }

  getInteraction(interactionId: string): Answer {
    return this.ask(iamApi.oidc.getInteraction, { interactionId });
  }

  loginInteraction(interactionId: string, input: { flowToken: string }): Answer {
    return this.#write(iamApi.oidc.loginInteraction, { interactionId, ...input });
  }

  consentInteraction(
    interactionId: string,
    input: { grantedScopes: readonly string[]; remember?: boolean },
  ): Answer {
    return this.#write(iamApi.oidc.consentInteraction, { interactionId, ...input });
  }

  rejectInteraction(
    interactionId: string,
    input: { error?: string; errorDescription?: string } = {},
  ): Answer {
    return this.#write(iamApi.oidc.rejectInteraction, { interactionId, ...input });
  }

  listGrants(query: object = {}): Answer {
    return this.ask(iamApi.oidc.listGrants, query);
  }

  revokeGrant(grantId: string): Promise<IamOutcome> {
    return this.#writeOnly(iamApi.oidc.revokeGrant, { grantId });
  }

  /** A refused token is replaced once; the second answer is final. */
  async #write(operation: ApiOperation, input: OperationInput): Answer {
    // With no token to be had, the request still goes out without the header, and the service's
    // answer decides.
    const send = (token: string | undefined) =>
      this.ask(operation, input, token ? { "X-Csrf-Token": token } : undefined);
    const token = await this.#csrf.get();
    const result = await send(token);
    // Success and all other errors return at once, so a write is repeated only after a refused
    // token.
    if (result.error?.code !== "invalid_csrf") return result;
    // Must come before the next `get`, which would otherwise return the same refused token.
    this.#csrf.drop(token);
    return send(await this.#csrf.get());
  }

  async #writeOnly(operation: ApiOperation, input: OperationInput): Promise<IamOutcome> {
    const { error } = await this.#write(operation, input);
    return { error };
  }
}
