/*
 * Manages second factors and passkeys through the `mfa` and `webauthn` operations. Enrolling an
 * authenticator app or a passkey takes two steps: the first call returns an id with the material
 * to work from, and the second sends back the code or credential made with it. `IamMfaApi` leaves
 * it to the caller to join these steps, while `registerPasskey` in `IamWebAuthnApi` runs them in
 * one go and creates the passkey in between.
 */
import { iamApi } from "../api-paths";
import { IamAuthError, type IamOutcome, type IamResult, toIamError } from "../iam-error";
import {
  createPasskey,
  hasPasskeys,
  type PasskeyOptionsJson,
  type PasskeyRecord,
  snakeCasePasskey,
} from "../session/passkeys";
import { ApiGroup } from "./api-group";

type Answer<Data> = Promise<IamResult<Data>>;
type PasskeyOptions = { challengeId: string; publicKey: PasskeyOptionsJson };
type SentCode = { factorId: string; challengeId: string };

/**
 * Without a name the operation gets no input at all, rather than an object whose `name` is
 * undefined.
 */
const whenNamed = (name?: string) => (name === undefined ? undefined : { name });

/** Second factors of the signed-in user. */
export class IamMfaApi extends ApiGroup {
  listFactors(): Answer<{ data: unknown[] }> {
    return this.ask(iamApi.mfa.listFactors);
  }

  /**
   * The returned `factorId` goes to `verifyTotp` together with a code. `qrSvg` may be null, so a
   * caller needs `otpauthUrl` or `secret` to fall back on.
   */
  enrollTotp(
    name?: string,
  ): Answer<{ factorId: string; secret: string; otpauthUrl: string; qrSvg: string | null }> {
    return this.ask(iamApi.mfa.enrollTotp, whenNamed(name));
  }

  verifyTotp(input: { factorId: string; code: string }): Answer<{ factor: unknown }> {
    return this.ask(iamApi.mfa.verifyTotp, input);
  }

  enrollSms(phone: string): Answer<SentCode> {
    return this.ask(iamApi.mfa.enrollSms, { phone });
  }

  enrollEmail(email: string): Answer<SentCode> {
    return this.ask(iamApi.mfa.enrollEmail, { email });
  }

  enrollWebAuthnOptions(name?: string): Answer<PasskeyOptions> {
    return this.ask(iamApi.mfa.enrollWebAuthnOptions, whenNamed(name));
  }

  enrollWebAuthnVerify(input: {
    challengeId: string;
    credential: unknown;
  }): Answer<{ factor: unknown }> {
    return this.ask(iamApi.mfa.enrollWebAuthnVerify, input);
  }

  generateRecoveryCodes(regenerate?: boolean): Answer<{ codes: string[] }> {
    // An explicit false is still sent; only a missing argument leaves the input out.
    const input = regenerate === undefined ? undefined : { regenerate };
    return this.ask(iamApi.mfa.generateRecoveryCodes, input);
  }

  removeFactor(factorId: string): Promise<IamOutcome> {
    return this.tell(iamApi.mfa.removeFactor, { factorId });
  }
}

type PasskeyWishes = { name?: string; residentKey?: string; userVerification?: string };

/** Passkeys of the signed-in user. */
export class IamWebAuthnApi extends ApiGroup {
  registerOptions(wishes?: PasskeyWishes): Answer<PasskeyOptions> {
    return this.ask(iamApi.webauthn.registerOptions, wishes);
  }

  registerVerify(input: {
    challengeId: string;
    credential: unknown;
    name?: string;
  }): Answer<{ credential: unknown }> {
    return this.ask(iamApi.webauthn.registerVerify, input);
  }

  /** Makes a passkey on this device and adds it to the account. */
  async registerPasskey(wishes?: PasskeyWishes): Answer<{ credential: unknown }> {
    const failed = (error: IamAuthError) => ({ data: null, error });
    // Checked before any request, so that no challenge is fetched that this environment could not
    // answer.
    if (!hasPasskeys()) {
      const message = "WebAuthn unavailable in this environment";
      return failed(new IamAuthError(message, "webauthn_unavailable"));
    }
    const { data, error } = await this.registerOptions(wishes);
    if (error) return failed(error);
    let passkey: PasskeyRecord | null;
    // Only the creation of the passkey is guarded here. What it throws becomes an error result, so
    // callers handle it like an error from the service.
    try {
      passkey = await createPasskey(data.publicKey);
    } catch (failure) {
      return failed(toIamError(failure, "webauthn_error", "WebAuthn error"));
    }
    // No passkey and no exception counts as cancelled, which gets its own code so that callers can
    // tell it from a failure.
    if (!passkey) return failed(new IamAuthError("WebAuthn cancelled", "webauthn_cancelled"));
    // The challenge id has to come from the same answer as the options the passkey was made with.
    // The name, already part of the wishes sent for the options, is sent again here.
    return this.registerVerify({
      challengeId: data.challengeId,
      credential: snakeCasePasskey(passkey),
      name: wishes?.name,
    });
  }

  listCredentials(): Answer<{ data: unknown[] }> {
    return this.ask(iamApi.webauthn.listCredentials);
  }

  renameCredential(credentialId: string, name: string): Answer<{ credential: unknown }> {
    return this.ask(iamApi.webauthn.renameCredential, { credentialId, name });
  }

  deleteCredential(credentialId: string): Promise<IamOutcome> {
    return this.tell(iamApi.webauthn.deleteCredential, { credentialId });
  }
}
