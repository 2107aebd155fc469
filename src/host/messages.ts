import type { DesktopChannel, DesktopNews, HostNews, ReplyOf } from "@/lib/desktop-channels";
import type { Host } from "./context";
import { isOwnPage } from "./own-page";
import type { Asker } from "./toolkit/types/messages";

/** Only the program's own page is heard, and none of its frames. */
export const isFromPage = ({ setup }: Host, { senderFrame }: Asker): boolean =>
  senderFrame !== null && senderFrame.parent === null && isOwnPage(senderFrame.url, setup.page);

/** Nobody waits for more than the end of what has no reply. */
type Answer<Channel extends DesktopChannel> = [ReplyOf<Channel>] extends [undefined]
  ? unknown
  : ReplyOf<Channel>;

type Options = {
  /** Off for what pages ask all the time: it would be all that error reports remember. */
  readonly isRecorded?: boolean;
};

/** Answers what pages ask on a channel. The data is unknown: it comes from a page. */
export function handleIpc<Channel extends DesktopChannel>(
  host: Host,
  channel: Channel,
  handler: (data: unknown) => Answer<Channel> | Promise<Answer<Channel>>,
  { isRecorded = true }: Options = {},
): void {
  host.toolkit.ipcMain.handle(channel, (asker, data, trace) => {
    if (!isFromPage(host, asker)) throw new Error("Only Ulmera's own page may ask.");
    if (!isRecorded) return handler(data);
    return host.telemetry.run(`desktop.ipc.${channel}`, async () => handler(data), trace);
  });
}

/** Hears what pages tell without waiting for an answer. */
export function hearPages(
  host: Host,
  channel: keyof DesktopNews,
  listener: (data: unknown) => void,
): void {
  host.toolkit.ipcMain.on(channel, (asker, data) => {
    if (isFromPage(host, asker)) listener(data);
  });
}

/** Tells the pages of all windows. */
export function tellPages<Name extends keyof HostNews>(
  { toolkit }: Pick<Host, "toolkit">,
  name: Name,
  news: HostNews[Name],
): void {
  for (const window of toolkit.BrowserWindow.getAllWindows()) {
    if (!window.isDestroyed()) window.webContents.send(name, news);
  }
}
