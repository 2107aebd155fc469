/** A file of the page that is kept for times without a connection. */
export type KeptFile = {
  /** Relative to the page. */
  readonly url: string;
  /** Changes with the content; empty where the name does. */
  readonly revision: string;
};

/** What stands for requests in the cache: another content is another entry. */
export const keptKey = ({ url, revision }: KeptFile, base: string): string => {
  const address = new URL(url, base);
  if (revision) address.searchParams.set("revision", revision);
  return address.href;
};

export type Answer =
  /** The page itself, whatever the path. */
  | "page"
  /** From the kept files. */
  | "kept"
  /** From the cache of code; what isn't there yet is fetched and stays. */
  | "code"
  /** As without a worker. */
  | "network";

/** What these begin is answered by the service alone. */
export const serverPaths = ["/ws", "/v1/", "/__media", "/telemetry"];

/** Which requests the worker answers, and from where. */
export function answerFor(
  request: { readonly method: string; readonly url: string; readonly mode: string },
  base: string,
  isKept: (url: string) => boolean,
): Answer {
  const url = new URL(request.url);
  const { origin, pathname: root } = new URL(base);
  if (request.method !== "GET" || url.origin !== origin) return "network";
  if (request.mode === "navigate") {
    return serverPaths.some((path) => url.pathname.startsWith(path)) ? "network" : "page";
  }
  if (isKept(url.origin + url.pathname)) return "kept";
  const [, name] = url.pathname.split(`${root}assets/`);
  return name && /^[^/]+\.(js|css)$/.test(name) ? "code" : "network";
}
