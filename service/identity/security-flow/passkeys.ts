import { createHash, createPublicKey, type JsonWebKey, verify } from "node:crypto";
import { isIP } from "node:net";
import { decodeCBOR, decodePartialCBOR } from "@levischuck/tiny-cbor";
import { sameText } from "../../core/secrets";
import type { Fields } from "../ask";

/** A passkey of an account: its name, and the key that checks what it signs. */
export type Passkey = { id: string; key: JsonWebKey };

/** What a signature must have been made for. */
type Expected = { challenge: string; origin: string };

const base64url = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64url");
const fromBase64url = (text: string) => Buffer.from(text, "base64url");
const sha256 = (data: string | Uint8Array) => createHash("sha256").update(data).digest();

const hostOf = (origin: string) => new URL(origin).hostname;
/** Passkeys belong to a name; a page that was opened by its number has none. */
export const canMakePasskeys = (origin: string): boolean =>
  isIP(hostOf(origin).replace(/^\[|\]$/g, "")) === 0;

const describe = ({ id }: Passkey) => ({ id, type: "public-key" });

/** What the browser needs to make a passkey. */
export const creationOptions = (
  { challenge, origin }: Expected,
  person: { id: string; name: string; displayName: string },
  known: readonly Passkey[],
) => ({
  challenge,
  rp: { id: hostOf(origin), name: "Ulmera" },
  user: { ...person, id: base64url(Buffer.from(person.id)) },
  pubKeyCredParams: Object.keys(algorithms).map((alg) => ({
    type: "public-key",
    alg: Number(alg),
  })),
  excludeCredentials: known.map(describe),
});

/** What the browser needs to sign with one. */
export const requestOptions = ({ challenge, origin }: Expected, known: readonly Passkey[]) => ({
  challenge,
  rpId: hostOf(origin),
  allowCredentials: known.map(describe),
});

type CoseKey = Map<number, number | Uint8Array>;
const member = (key: CoseKey, name: number) => base64url(key.get(name) as Uint8Array);

/** The kinds of keys that are taken, by their number in the standard. */
const algorithms: Record<number, (key: CoseKey) => JsonWebKey> = {
  [-7]: (key) => ({ kty: "EC", crv: "P-256", x: member(key, -2), y: member(key, -3) }),
  [-257]: (key) => ({ kty: "RSA", n: member(key, -1), e: member(key, -2) }),
};

/** Whether the browser asked the right person's device, on the right page, and just now. */
function isMeant(clientData: Buffer, type: string, { challenge, origin }: Expected): boolean {
  const data = JSON.parse(clientData.toString()) as Record<string, unknown>;
  return (
    data.type === type && sameText(String(data.challenge), challenge) && data.origin === origin
  );
}

const userPresent = 1;
const isOurs = (authenticatorData: Uint8Array, origin: string) =>
  sha256(hostOf(origin)).equals(authenticatorData.subarray(0, 32)) &&
  ((authenticatorData[32] ?? 0) & userPresent) !== 0;

/** The passkey that a browser has made; null when it isn't what was asked for. */
export function readNewPasskey(credential: Fields, expected: Expected): Passkey | null {
  try {
    const response = credential.record("response");
    const clientData = fromBase64url(response.text("clientDataJSON"));
    // The decoder knows no buffers.
    const attestation = decodeCBOR(
      new Uint8Array(fromBase64url(response.text("attestationObject"))),
    );
    const data = (attestation as Map<string, Uint8Array>).get("authData") as Uint8Array;
    if (!isMeant(clientData, "webauthn.create", expected) || !isOurs(data, expected.origin)) {
      return null;
    }
    // Behind 55 bytes stand the id with its length, then the key.
    const idLength = Buffer.from(data).readUInt16BE(53);
    const id = base64url(data.subarray(55, 55 + idLength));
    const [cose] = decodePartialCBOR(data, 55 + idLength) as [CoseKey, number];
    const key = algorithms[cose.get(3) as number]?.(cose);
    if (!key) return null;
    createPublicKey({ key, format: "jwk" });
    return { id, key };
  } catch {
    return null; // not encoded as it should be
  }
}

/** Whether one of the passkeys signed what was asked for. */
export function isSignedBy(
  passkeys: readonly Passkey[],
  credential: Fields,
  expected: Expected,
): boolean {
  try {
    const passkey = passkeys.find(({ id }) => id === credential.text("id"));
    const response = credential.record("response");
    const clientData = fromBase64url(response.text("clientDataJSON"));
    const data = fromBase64url(response.text("authenticatorData"));
    return (
      passkey !== undefined &&
      isMeant(clientData, "webauthn.get", expected) &&
      isOurs(data, expected.origin) &&
      verify(
        "sha256",
        Buffer.concat([data, sha256(clientData)]),
        createPublicKey({ key: passkey.key, format: "jwk" }),
        fromBase64url(response.text("signature")),
      )
    );
  } catch {
    return false;
  }
}
