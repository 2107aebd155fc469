import type { IncomingMessage } from "node:http";
import { isFromThisMachine } from "./caller-address";
import { cameByOwnName } from "./own-hosts";
import type { HttpHandler } from "./server";

/* Pages of the service itself, for whoever sits at this machine. */

/** Whether the caller sits at this machine; a proxy in front speaks for others. */
function isLocal(request: IncomingMessage): boolean {
  const { headers } = request;
  return isFromThisMachine(request) && !headers["x-forwarded-for"] && !headers.forwarded;
}

const escapes: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"]/g, (sign) => escapes[sign] ?? sign);

type OwnPage = {
  readonly title: string;
  readonly intro: string;
  /** The same for programs. */
  readonly data: unknown;
  /** What each entry says, as HTML. */
  readonly entries: readonly string[];
};

const pageHtml = ({ title, intro, entries }: OwnPage) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="referrer" content="no-referrer">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 42rem; margin: 2rem auto; padding: 0 1rem; }
  article { border-top: 1px solid #8886; padding: 1rem 0; overflow-wrap: anywhere; }
  span { opacity: 0.7; }
  code { display: block; font-size: 1.5rem; letter-spacing: 0.15em; }
  pre { white-space: pre-wrap; font-size: 0.8rem; }
</style>
<h1>${title}</h1>
<p>${intro}</p>
${entries.map((entry) => `<article>${entry}</article>`).join("\n") || "<p>Nothing yet.</p>"}
</html>`;

/** A page for people, data for programs, and nothing for others. */
export const serveOwnPage =
  (names: () => readonly string[], make: (search: URLSearchParams) => OwnPage): HttpHandler =>
  (request, response) => {
    // Other web pages that are open on this machine must not read it.
    response.removeHeader("access-control-allow-origin");
    response.setHeader("cache-control", "no-store");
    if (!isLocal(request) || !cameByOwnName(request, names())) {
      response.writeHead(403).end();
      return;
    }
    const page = make(new URL(request.url ?? "/", "http://host").searchParams);
    if (request.headers.accept?.includes("application/json")) {
      response.setHeader("content-type", "application/json");
      response.end(JSON.stringify(page.data));
    } else {
      response.setHeader("content-type", "text/html; charset=utf-8");
      response.end(pageHtml(page));
    }
  };
