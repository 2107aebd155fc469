/*
 * Builds the handler of a page that shows the messages held by the Mailbox, newest first, for one
 * address or for all.
 */
import { escapeHtml, serveOwnPage } from "../http/own-page";
import type { HttpHandler } from "../http/server";
import type { DeliveredMail, Mailbox } from "./mailbox";
import type { Settings } from "./public-config";

export const mailboxPath = "/v1/dev/mailbox";

/**
 * `at` is an ISO time, so characters 11 to 18 are its clock: T14:05:09.000Z shows as 14:05:09.
 */
const mailHtml = ({ to, subject, text, code, link, at }: DeliveredMail) => `
    <header><b>${escapeHtml(subject)}</b> <span>${escapeHtml(to)} · ${at.slice(11, 19)} UTC</span></header>
    <p>${escapeHtml(text)}</p>
    ${code ? `<code>${code}</code>` : ""}
    ${link ? `<a href="${escapeHtml(link)}">${escapeHtml(link)}</a>` : ""}`;

/** Shows what was sent. */
export const serveMailbox = (mailbox: Mailbox, settings: Settings): HttpHandler =>
  serveOwnPage(
    () => settings.names,
    (search) => {
      // Without `to` in the query, the empty text makes the list include everybody's messages.
      const messages = mailbox.list(search.get("to") ?? "");
      return {
        title: "Mailbox",
        intro: "Mail and SMS of this service end here. Reload the page for new ones.",
        data: { messages },
        entries: messages.map(mailHtml),
      };
    },
  );
