import type { MouseEvent } from "react";
import { translate } from "@/i18n/i18n";
import { openJoinSecret } from "@/shell/links/join-secret";
import { openParsedLink } from "@/shell/links/open-link";
import { parseJoinLink } from "@/text/share-links";

const allowedSchemes = ["http:", "https:", "mailto:", "tel:"];

/** The address of a link that somebody wrote; "#" for one that must not be opened. */
export function safeHref(value: string): string {
  const address = value.trim();
  const [scheme] = /^[a-z][a-z0-9+.-]*:/i.exec(address) ?? [];
  if (!scheme) return `https://${address}`;
  return allowedSchemes.includes(scheme.toLowerCase()) ? address : "#";
}

const withoutWww = (host: string) => host.replace(/^www\./, "");

/** Signs that nobody sees: with one of them a host's name no longer looks like one to a program. */
const hidden = /[\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/gu;
const hostAtStart = /^(?:https?:\/\/)?([\p{L}\p{N}][\p{L}\p{M}\p{N}_.-]*\.\p{L}{2,})/iu;

/** Whether the words of a link name another host than the one it leads to. */
export function isMaskedLink(visibleText: string, url: string): boolean {
  const shown = visibleText.replace(hidden, "").trim().normalize("NFKC");
  const [, visibleHost] = hostAtStart.exec(shown) ?? [];
  if (!visibleHost) return false;
  try {
    const { hostname } = new URL(url.startsWith("http") ? url : `https://${url}`);
    // Letters of other alphabets have one spelling in addresses, however much they look like Latin ones.
    const named = new URL(`https://${visibleHost}`).hostname;
    const isPlain = visibleHost === visibleHost.toLowerCase();
    return !isPlain || withoutWww(hostname) !== withoutWww(named);
  } catch {
    return true;
  }
}

/** Opens inside the app what belongs there; everything else goes to a window of its own. */
export function handleMessageLinkClick(event: MouseEvent<HTMLAnchorElement>): void {
  // A press on a link isn't one on the message.
  event.stopPropagation();
  const address = event.currentTarget.getAttribute("href") ?? "";
  const target = /https?:\/\//i.test(address) ? parseJoinLink(address) : null;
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
