/** Who is asking, as configured. */
export type ClientIdentity = {
  baseUrl: string;
  clientId: string;
  environment?: string;
  deviceName?: string;
  deviceFingerprint?: string;
};

export function clientHeaders(identity: Omit<ClientIdentity, "baseUrl">): Record<string, string> {
  const { clientId, environment, deviceName, deviceFingerprint } = identity;
  return {
    "X-Client-Id": clientId,
    ...(environment && { "X-Environment": environment }),
    ...(deviceName && { "X-Device-Name": deviceName }),
    ...(deviceFingerprint && { "X-Device-Fingerprint": deviceFingerprint }),
  };
}

/** A key that pages talking to another service, or as another client, don't share. */
export function iamStorageKey(
  { baseUrl, clientId, environment }: ClientIdentity,
  kind: "device" | "auth.flow" | "security.flow",
): string {
  const parts = [baseUrl.replace(/\/$/, ""), clientId, environment ?? "live"];
  return [`iam.${kind}`, ...parts.map(encodeURIComponent)].join(":");
}
