import { isRecord } from "@/lib/is-record";
import { base64UrlToBuffer } from "./base64url";

/** The payload of a token, unverified; null when it doesn't decode. */
export function decodeJwt(token: string): Record<string, unknown> | null {
  const payload = token.split(".")[1];
  if (payload === undefined) return null;
  try {
    const decoded: unknown = JSON.parse(new TextDecoder().decode(base64UrlToBuffer(payload)));
    return isRecord(decoded) ? decoded : null;
  } catch {
    return null;
  }
}
