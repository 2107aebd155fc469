import type { IncomingMessage } from "node:http";
import { cameByOwnName } from "../http/own-hosts";
import type { HttpHandler } from "../http/server";
import type { DeliveredMail, Mailbox } from "./mailbox";
import type { Settings } from "./public-config";

export const mailboxPath = "/v1/dev/mailbox";

/** Whether the caller sits at this machine; a proxy in front speaks for others. */
function isLocal({ socket, headers }: IncomingMessage): boolean {
  const address = socket.remoteAddress?.replace(/^::ffff:/, "") ?? "";
  const isLoopback = address === "::1" || address.startsWith("127.");
  return isLoopback && !headers["x-forwarded-for"] && !headers.forwarded;
}

const escapes: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => escapes[sign] ?? sign);

const mailHtml = ({ to, subject, text, code, link, at }: DeliveredMail) => `
  <article>
    <header><b>${escapeHtml(subject)}</b> <span>${escapeHtml(to)} · ${at.slice(11, 19)} UTC</span></header>
    <p>${escapeHtml(text)}</p>
    ${code ? `<code>${code}</code>` : ""}
    ${link ? `<a href="${escapeHtml(link)}">${escapeHtml(link)}</a>` : ""}
  </article>`;

const pageHtml = (mails: readonly DeliveredMail[]) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="referrer" content="no-referrer">
<title>Mailbox</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 42rem; margin: 2rem auto; padding: 0 1rem; }
  article { border-top: 1px solid #8886; padding: 1rem 0; overflow-wrap: anywhere; }
  span { opacity: 0.7; }
  code { display: block; font-size: 1.5rem; letter-spacing: 0.15em; }
</style>
<h1>Mailbox</h1>
<p>Mail and SMS of this service end here. Reload the page for new ones.</p>
${mails.map(mailHtml).join("") || "<p>Nothing yet.</p>"}
</html>`;

/** Shows what was sent: a page for people, data for programs. */
export function serveMailbox(mailbox: Mailbox, settings: Settings): HttpHandler {
  return (request, response) => {
    // Other web pages that are open on this machine must not read the codes.
    response.removeHeader("access-control-allow-origin");
    response.setHeader("cache-control", "no-store");
    if (!isLocal(request) || !cameByOwnName(request, settings.names)) {
      response.writeHead(403).end();
      return;
    }
    const { searchParams } = new URL(request.url ?? "/", "http://host");
    const mails = mailbox.list(searchParams.get("to") ?? "");
    if (request.headers.accept?.includes("application/json")) {
      response.setHeader("content-type", "application/json");
      response.end(JSON.stringify({ messages: mails }));
    } else {
      response.setHeader("content-type", "text/html; charset=utf-8");
      response.end(pageHtml(mails));
    }
  };
}
