/** Bytes of base64url text, padded or not. */
export function base64UrlToBuffer(text: string): ArrayBuffer {
  const base64 = text.replace(/-/g, "+").replace(/_/g, "/").replace(/=+$/, "");
  // `AQI` has 3 letters, so it is padded to 4, `AQI=`, and gives the bytes 1 and 2. Text that
  // isn't base64 makes `atob` throw.
  const binary = atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, "="));
  return Uint8Array.from(binary, (letter) => letter.charCodeAt(0)).buffer;
}

/** Base64url text without padding. */
export function bufferToBase64Url(buffer: ArrayBuffer): string {
  const binary = Array.from(new Uint8Array(buffer), (byte) => String.fromCharCode(byte)).join("");
  return btoa(binary).replace(/\+/g, "-").replace(/\//g, "_").replace(/=+$/, "");
}
