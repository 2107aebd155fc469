import { base64UrlToBuffer, bufferToBase64Url } from "./base64url";

type Described = { id: string; [member: string]: unknown };

/** Passkey options as the service sends them: bytes are base64url text. */
export type PasskeyOptionsJson = {
  challenge?: string;
  allowCredentials?: Described[];
  excludeCredentials?: Described[];
  user?: Described;
  [member: string]: unknown;
};

/** A passkey, or a signature of one, as the security flow takes it. */
export type PasskeyRecord = {
  id: string;
  rawId: string;
  type: string;
  response: Record<string, unknown>;
  clientExtensionResults: AuthenticationExtensionsClientOutputs;
};

/** Whether this platform knows passkeys at all. */
export const hasPasskeys = (): boolean => Boolean(globalThis.navigator?.credentials);

const withBytes = <Entry extends Described>(entry: Entry) => ({
  ...entry,
  id: base64UrlToBuffer(entry.id),
});

/** Has the user sign with one of their passkeys. Null when the platform gives none. */
export async function signWithPasskey(options: PasskeyOptionsJson): Promise<PasskeyRecord | null> {
  const publicKey = {
    ...options,
    challenge: base64UrlToBuffer(options.challenge ?? ""),
    allowCredentials: (options.allowCredentials ?? []).map(withBytes),
  };
  return toRecord(
    await navigator.credentials.get({
      publicKey: publicKey as unknown as PublicKeyCredentialRequestOptions,
    }),
  );
}

/** Has the user make a new passkey. Null when the platform gives none. */
export async function createPasskey(options: PasskeyOptionsJson): Promise<PasskeyRecord | null> {
  const publicKey = {
    ...options,
    challenge: base64UrlToBuffer(options.challenge ?? ""),
    user: options.user && withBytes(options.user),
    excludeCredentials: (options.excludeCredentials ?? []).map(withBytes),
  };
  return toRecord(
    await navigator.credentials.create({
      publicKey: publicKey as unknown as PublicKeyCredentialCreationOptions,
    }),
  );
}

function toRecord(given: Credential | null): PasskeyRecord | null {
  if (!given) return null;
  const credential = given as PublicKeyCredential;
  return {
    id: credential.id,
    rawId: bufferToBase64Url(credential.rawId),
    type: credential.type,
    response: responseTexts(credential.response),
    clientExtensionResults: credential.getClientExtensionResults(),
  };
}

function responseTexts(given: AuthenticatorResponse): Record<string, unknown> {
  const clientDataJSON = bufferToBase64Url(given.clientDataJSON);
  if ("signature" in given) {
    const { authenticatorData, signature, userHandle } = given as AuthenticatorAssertionResponse;
    return {
      authenticatorData: bufferToBase64Url(authenticatorData),
      clientDataJSON,
      signature: bufferToBase64Url(signature),
      userHandle: userHandle && bufferToBase64Url(userHandle),
    };
  }
  const created = given as AuthenticatorAttestationResponse;
  return {
    attestationObject: bufferToBase64Url(created.attestationObject),
    clientDataJSON,
    transports: created.getTransports?.() ?? [],
  };
}

/** The same passkey as sign-in and the passkey list take it. */
export function snakeCasePasskey({ id, rawId, type, response }: PasskeyRecord) {
  const { clientDataJSON, attestationObject, authenticatorData, signature, userHandle } = response;
  const common = { client_data_json: clientDataJSON };
  return {
    id,
    raw_id: rawId,
    type,
    response: attestationObject
      ? { ...common, attestation_object: attestationObject }
      : {
          ...common,
          authenticator_data: authenticatorData,
          signature,
          user_handle: userHandle,
        },
  };
}
