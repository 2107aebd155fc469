import { appConfig } from "@/lib/app-config";

// Links in e-mails carry their tokens before the "#", in-app routes and their queries stand behind it.
const flowParam = "flow";
const emailTokenParam = "email_token";
const returnParam = "return";

const pageParam = (name: string) =>
  new URLSearchParams(globalThis.location?.search).get(name) || null;

export const flowTokenFromUrl = (): string | null => pageParam(flowParam);
export const emailTokenFromUrl = (): string | null => pageParam(emailTokenParam);

/** Takes both tokens out of the address bar, without a reload or a step in the history. */
export function stripAuthParamsFromUrl(): void {
  const url = new URL(location.href);
  url.searchParams.delete(flowParam);
  url.searchParams.delete(emailTokenParam);
  history.replaceState(history.state, "", url);
}

/** A query parameter of the current in-app route. */
export function queryParamFromUrl(name: string): string | null {
  const query = globalThis.location?.hash.split("?").slice(1).join("?");
  return new URLSearchParams(query).get(name) || null;
}

/** The code of an invite link: `…/#/register?invite=<code>`. */
export const inviteCodeFromUrl = (): string | null => queryParamFromUrl("invite");

/** The absolute address that opens an in-app route, for links in e-mails. */
export function authRedirectUrl(route: string): string {
  // The desktop page lies in a file, which no e-mail can open.
  const isWeb = location.protocol.startsWith("http");
  const page = isWeb ? location.origin + location.pathname : `${appConfig.web.baseUrl}/`;
  return `${page}#${route}`;
}

/** Where the user wanted to go before they were asked to sign in. */
export function authReturnPath(): string | null {
  const path = queryParamFromUrl(returnParam);
  return path && /^\/(?!\/)/.test(path) ? path : null;
}

export const withReturnPath = (route: string, returnPath: string | null | undefined): string =>
  returnPath ? `${route}?${new URLSearchParams({ [returnParam]: returnPath })}` : route;
