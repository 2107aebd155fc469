const ownHosts = new Set(["localhost", "127.0.0.1", "[::1]"]);

/**
 * The page that a mail's link opens. A link carries secrets, so it leads to this service or to
 * another page of this machine, whatever the request names.
 */
export function returnPage(redirectTo: string, origin: string): string {
  const own = `${origin}/`;
  if (!URL.canParse(redirectTo)) return own;
  const { protocol, host, hostname } = new URL(redirectTo);
  const isWebPage = protocol === "http:" || protocol === "https:";
  const isOurs = ownHosts.has(hostname) || host === new URL(own).host;
  return isWebPage && isOurs ? redirectTo : own;
}

/** Opens a sign-in flow where it stands and answers its question for the code. */
export function flowLink(page: string, flowToken: string, emailToken: string): string {
  const url = new URL(page);
  url.searchParams.set("flow", flowToken);
  url.searchParams.set("email_token", emailToken);
  url.hash ||= "#/flow";
  return url.href;
}

/** Opens the registration with an invite. */
export function inviteLink(page: string, inviteToken: string): string {
  const url = new URL(page);
  url.search = "";
  url.hash = `#/register?invite=${encodeURIComponent(inviteToken)}`;
  return url.href;
}

/** Goes on with a security flow, in whichever browser it's opened first. */
export function securityLink(page: string, continuation: string): string {
  const url = new URL(page);
  url.search = "";
  url.hash = `#iam_security=${encodeURIComponent(continuation)}`;
  return url.href;
}
