import type { MouseEvent } from "react";
import { translate } from "@/i18n/i18n";
import { openJoinSecret } from "@/shell/links/join-secret";
import { openParsedLink } from "@/shell/links/open-link";
import { parseJoinLink, percentDecoded, webUrl } from "@/text/share-links";

const allowedSchemes = ["http:", "https:", "mailto:", "tel:"];

/** The address of a link that somebody wrote; "#" for one that must not be opened. */
export function safeHref(value: string): string {
  const address = value.trim();
  const [scheme] = /^[a-z][a-z0-9+.-]*:/i.exec(address) ?? [];
  if (!scheme) return `https://${address}`;
  return allowedSchemes.includes(scheme.toLowerCase()) ? address : "#";
}

/** Signs that nobody sees: with one of them a host's name no longer looks like one to a program. */
const hidden = /[\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/gu;
/** Browsers take this stop for a dot; between words of its own languages it ends a sentence. */
const wideDot = /(?<![\p{scx=Hani}\p{scx=Kana}])。(?![\p{scx=Hani}\p{scx=Kana}])/gu;

const host = String.raw`[\p{L}\p{N}][\p{L}\p{M}\p{N}_.-]*\.\p{L}{2,}`;
const hostAtStart = new RegExp(`^(?:https?://)?(${host})`, "iu");
/**
 * What reads like an address. Behind the signs at the start that is any host, further on only what
 * begins like one: whoever is asked at each "see README.md" learns to agree. What stands before an
 * "@" is no host, but may look like one.
 */
const addresses = new RegExp(
  String.raw`(?:https?://(?:([^\s/?#@]*)@)?|^[^\p{L}\p{N}]*|(?<![\p{L}\p{N}])(?=www\.))(${host})\S*`,
  "giu",
);
/** Ends of file names that no host has. */
const fileName = /\.(?:pdf|docx?|xlsx?|pptx?|txt|csv|json|html?|png|jpe?g|gif|svg|mp[34])$/i;
/** An e-mail address or a name, and no other words. */
const addressee = new RegExp(
  String.raw`^[^\p{L}\p{N}_@]*(?:([\p{L}\p{N}_][^\s@/:]*@(${host}))|(@[\p{L}\p{N}_]+))[^\p{L}\p{N}]*$`,
  "iu",
);

const withoutWww = (name: string) => name.replace(/^www\./, "");

/** The host that an address leads to, in the one spelling that letters of any alphabet have there. */
function hostOf(address: string): string | null {
  const url = webUrl(/^https?:/i.test(address) ? address : `https://${address}`);
  return url && withoutWww(url.hostname);
}

/** The place in the app that a link leads to. */
const placeInApp = (address: string) =>
  /https?:\/\//i.test(address) ? parseJoinLink(address) : null;

/** Whether the words of a link name another place or person than the one it leads to. */
export function isMaskedLink(visibleText: string, url: string): boolean {
  const words = visibleText.replace(/[\t\n\r]/g, " ").replace(hidden, "");
  const shown = words.trim().normalize("NFKC").replace(wideDot, ".");
  const target = hostOf(url);
  const leadsTo = (name: string) => target !== null && hostOf(`https://${name}`) === target;

  const [, mail, mailHost = "", name] = addressee.exec(shown) ?? [];
  if (name) return placeInApp(safeHref(url)) === null;
  if (mail) {
    const [, receiver] = /^mailto:([^?]*)/i.exec(url) ?? [];
    if (receiver === undefined) return !leadsTo(mailHost);
    return percentDecoded(receiver)?.toLowerCase() !== mail.toLowerCase();
  }

  const [, first = ""] = hostAtStart.exec(shown) ?? [];
  if (first !== first.toLowerCase()) return true;
  return [...shown.matchAll(addresses)].some(([address, user = "", named = ""]) => {
    if (fileName.test(named) && !hostAtStart.test(address)) return false;
    return hostAtStart.test(user) || !leadsTo(named);
  });
}

/** Opens inside the app what belongs there; everything else goes to a window of its own. */
export function handleMessageLinkClick(event: MouseEvent<HTMLAnchorElement>): void {
  // A press on a link isn't one on the message.
  event.stopPropagation();
  const address = event.currentTarget.getAttribute("href") ?? "";
  const target = placeInApp(address);
  if (!target) return;
  event.preventDefault();
  if (target.kind === "call") location.hash = `/call/${target.secret}`;
  else if (target.kind === "secret") openJoinSecret(target.secret);
  else void openParsedLink(target);
}

/** The same for a link whose words are the sender's: they may pretend to lead elsewhere. */
export const handleNamedLinkClick =
  (url: string) =>
  (event: MouseEvent<HTMLAnchorElement>): void => {
    const question = `${translate("ulmera.middle.bubble.maskedLinkWarn")}\n\n${url}`;
    // The browser opens the link right after this, so the answer can't be waited for.
    if (isMaskedLink(event.currentTarget.textContent, url) && !confirm(question)) {
      event.preventDefault();
      event.stopPropagation();
    } else handleMessageLinkClick(event);
  };
