import type { HostNews } from "@/lib/desktop-channels";
import { type Host, liveWindow } from "../context";

export const PROTOCOL = "ulmera";
const scheme = `${PROTOCOL}://`;

/**
 * "ulmera://call/x" leads to the same place as "ulmera:///call/x", and no number of slashes to another
 * server. Null for any other address.
 */
export function ulmeraUrlToRoute(url: string): string | null {
  if (!url.startsWith(scheme)) return null;
  return url.slice(scheme.length).replace(/^\/*/, "/");
}

/** The first link among a program's arguments. */
export const linkIn = (args: readonly string[]): string | null =>
  args.find((arg) => arg.startsWith(scheme)) ?? null;

export function focusMainWindow(host: Host): void {
  const window = liveWindow(host);
  if (!window) return;
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

/** What the page has to hear: while it loads nobody listens there yet. */
export function sendWhenReady<Name extends "deep-link" | "download_done">(
  host: Pick<Host, "mainWindow">,
  name: Name,
  news: HostNews[Name],
): void {
  const page = liveWindow(host)?.webContents;
  if (!page) return;
  const send = () => page.send(name, news);
  if (page.isLoading()) page.once("did-finish-load", send);
  else send();
}

/** Leads the window to a link, or the next window when there is none. */
export function handleDeepLink(host: Host, url: string): void {
  if (ulmeraUrlToRoute(url) === null) return;
  if (liveWindow(host)) {
    focusMainWindow(host);
    sendWhenReady(host, "deep-link", url);
  } else host.pendingDeepLink = url;
}

/** Only what belongs to a browser, or to the program for mail or phone calls. */
const foreign = ["http:", "https:", "mailto:", "tel:"];

export function openExternally({ toolkit }: Pick<Host, "toolkit">, url: string): void {
  if (!URL.canParse(url)) return;
  // Put together anew: some systems make a command of it.
  const { protocol, href } = new URL(url);
  // What no program takes is not this one's to report.
  if (foreign.includes(protocol)) toolkit.shell.openExternal(href).catch(() => {});
}
