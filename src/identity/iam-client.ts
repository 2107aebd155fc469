/*
 * Builds the one session object first and takes its `client` and `headers` from there, so the API
 * groups made here send through the same client. Security and the sign-in flow get `auth` itself,
 * since they act on the session as well. Nothing but `init` is called on the groups here; building
 * them only hands over what they share.
 */
import { IamAccountApi } from "./api/account-api";
import { IamConfigApi } from "./api/config-api";
import { IamMfaApi, IamWebAuthnApi } from "./api/factors-api";
import { IamInvitesApi } from "./api/invites-api";
import { IamOidcApi } from "./api/oidc-api";
import { IamSecurityApi } from "./api/security-api";
import { IamTokensApi } from "./api/tokens-api";
import { createAuthFlowClient } from "./flows/auth-flow";
import { IamAuthClient } from "./session/iam-auth-client";
import type { IamClientOptions } from "./session/session-keeper";

export type IamClient = ReturnType<typeof createIamClient>;

/** Everything the page asks of the identity service, around one session. */
export function createIamClient(options: IamClientOptions) {
  const auth = new IamAuthClient(options);
  const { client, headers } = auth;
  const { baseUrl, clientId, environment, deviceName, deviceFingerprint, multiTab } = options;
  const config = new IamConfigApi(client, { clientId, environment });
  return {
    auth,
    config,
    client,
    security: new IamSecurityApi(options, auth),
    account: new IamAccountApi(client, headers),
    mfa: new IamMfaApi(client, headers),
    webauthn: new IamWebAuthnApi(client, headers),
    tokens: new IamTokensApi(client, headers),
    oidc: new IamOidcApi(client, headers),
    invites: new IamInvitesApi(client, headers),
    flow: createAuthFlowClient({
      baseUrl,
      clientId,
      environment,
      deviceName,
      deviceFingerprint,
      multiTab,
      auth,
    }),
    /** The stored session and the public configuration, fetched side by side. */
    async init() {
      // Neither request waits for the other. A failed configuration that comes back as `error`
      // leaves the session usable and ends up in `configError`; a rejection of either call rejects
      // `init` as a whole.
      const [session, { data, error }] = await Promise.all([
        auth.getSession(),
        config.getPublicConfig(),
      ]);
      return { session, config: data, configError: error };
    },
  };
}
