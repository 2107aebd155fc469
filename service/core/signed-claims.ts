import { hashWith, sameText } from "./secrets";

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");
const header = encode({ alg: "HS256", typ: "JWT" });

/** A token that says something, and can't be made or changed without the key. Anybody can read it. */
export function signClaims(key: Uint8Array, claims: object): string {
  const signed = `${header}.${encode(claims)}`;
  return `${signed}.${hashWith(key, signed)}`;
}

/** What a token says, as it was signed with this key; null for every other text. */
export function readClaims<Claims>(key: Uint8Array, token: string): Claims | null {
  const end = token.lastIndexOf(".");
  const signed = token.slice(0, end);
  if (!sameText(token.slice(end + 1), hashWith(key, signed))) return null;
  // Nobody else signs with the key, so it is as `signClaims` wrote it.
  return JSON.parse(Buffer.from(signed.slice(header.length + 1), "base64url").toString());
}
