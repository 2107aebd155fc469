/*
 * Shows system notifications that lead back to a place in the program. A page's request is
 * checked, its route becomes a deep link, and the notification is built as a toast document on
 * Windows or from plain options elsewhere. Those on screen are held in a map by tag, where a newer
 * one closes and replaces the older. A click brings the link back through a callback, except on
 * Windows, where the document itself carries it.
 */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { NotificationRequest } from "@/lib/desktop-channels";
import { isRecord } from "@/lib/is-record";
import { messageOf } from "@/lib/message-of";
import { type Host, liveWindow } from "../context";
import { handleIpc } from "../messages";
import type { SystemNotification } from "../toolkit/types/system";
import type { DesktopToolkit } from "../toolkit/types/toolkit";
import { handleDeepLink, PROTOCOL } from "../window/links";

export const routeToDeepLink = (protocol: string, route: string): string | null =>
  route.startsWith("/") ? `${protocol}://${route.slice(1)}` : null;

const entities: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
};

/** Signs that XML can't hold at all would cost the whole notification. */
const forbidden = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

/**
 * One pass replaces all five signs, so the "&" of a fresh "&lt;" isn't escaped again. Half a
 * surrogate pair is dropped as forbidden, a whole one is kept.
 */
export const escapeXml = (value: string): string =>
  value.replace(forbidden, "").replace(/[&<>"']/g, (sign) => entities[sign] ?? sign);

/** On Linux the text below the title is markup. */
const escapeMarkup = (value: string): string =>
  value.replace(/[&<>]/g, (sign) => entities[sign] ?? sign);

/** What Windows shows. A click on it opens the link, also when the program no longer runs. */
export function notificationToastXml({
  title,
  body,
  launchUrl,
  iconPath,
}: {
  readonly title: string;
  readonly body?: string;
  readonly launchUrl: string;
  readonly iconPath?: string;
}): string {
  return [
    `<toast activationType="protocol" launch="${escapeXml(launchUrl)}">`,
    '<visual><binding template="ToastGeneric">',
    `<text>${escapeXml(title)}</text>`,
    body ? `<text>${escapeXml(body)}</text>` : "",
    iconPath
      ? `<image placement="appLogoOverride" hint-crop="circle" src="${escapeXml(iconPath)}"/>`
      : "",
    "</binding></visual></toast>",
  ].join("");
}

type NotifierOptions = {
  readonly toolkit: Pick<DesktopToolkit, "Notification" | "nativeImage">;
  readonly protocol: string;
  /** Windows wants pictures as files. */
  readonly iconDir: string;
  /**
   * Not called on Windows.
   */
  readonly onActivate: (url: string) => void;
  readonly onAttention: () => void;
  readonly log: (message: string) => void;
  readonly platform?: NodeJS.Platform;
};

export function createNativeNotifier(options: NotifierOptions) {
  const { toolkit, protocol, onActivate, onAttention, log } = options;
  const { Notification, nativeImage } = toolkit;
  const platform = options.platform ?? process.platform;
  const isWindows = platform === "win32";
  /** Those on screen. What isn't held here can't be clicked. */
  const live = new Map<string, SystemNotification>();
  // Gives untagged notifications the keys n1, n2 and so on, so that they don't replace each other.
  let untagged = 0;

  // The file is named after the hash of its content, so a picture seen before isn't written again.
  // A failure costs the picture and not the notification.
  const storeIcon = (dataUrl: string): string | undefined => {
    try {
      const picture = nativeImage.createFromDataURL(dataUrl);
      if (picture.isEmpty()) return undefined;
      const png = picture.toPNG();
      const name = `${createHash("sha1").update(png).digest("hex")}.png`;
      const path = join(options.iconDir, name);
      mkdirSync(options.iconDir, { recursive: true });
      if (!existsSync(path)) writeFileSync(path, png);
      return path;
    } catch (error) {
      log(`notification icon skipped: ${messageOf(error)}`);
      return undefined;
    }
  };

  const make = ({ title, body = "", iconDataUrl }: NotificationRequest, launchUrl: string) => {
    if (!isWindows) {
      const icon = iconDataUrl ? nativeImage.createFromDataURL(iconDataUrl) : undefined;
      const shown = platform === "linux" ? escapeMarkup(body) : body;
      // An empty picture, such as one that couldn't be read, is left out altogether.
      return new Notification({ title, body: shown, ...(icon && !icon.isEmpty() && { icon }) });
    }
    const iconPath = iconDataUrl ? storeIcon(iconDataUrl) : undefined;
    return new Notification({
      toastXml: notificationToastXml({ title, body, launchUrl, iconPath }),
    });
  };

  return {
    show(request: NotificationRequest): void {
      const url = routeToDeepLink(protocol, request.route);
      // Checked before anything older is closed, so a request that can't be shown leaves its
      // predecessor on screen.
      if (!Notification.isSupported() || url === null) return;
      const key = request.tag || `n${++untagged}`;
      // The close event of the old one may come now or after the new one is stored; forget
      // compares the objects, so either order works.
      live.get(key)?.close();
      const notification = make(request, url);
      const forget = () => {
        // One that took its place stays.
        if (live.get(key) === notification) live.delete(key);
      };
      notification.on("click", () => {
        forget();
        // Windows follows the link itself.
        if (!isWindows) onActivate(url);
      });
      notification.on("close", forget);
      notification.on("failed", (_event, error) => {
        forget();
        log(`notification failed: ${error}`);
      });
      // Stored before show(), so that a failure reported during the call finds the entry and
      // removes it.
      live.set(key, notification);
      notification.show();
      if (request.attention) onAttention();
    },
  };
}

/** Reads what a page asks for; a title and a route are the least. */
function readRequest(data: unknown): NotificationRequest {
  if (!isRecord(data) || typeof data.route !== "string" || typeof data.title !== "string") {
    throw new Error("show_notification needs a title and a route");
  }
  // An optional field of the wrong type is left out and doesn't refuse the request.
  const text = (key: "body" | "tag" | "iconDataUrl") =>
    typeof data[key] === "string" ? { [key]: data[key] } : {};
  return {
    title: data.title,
    route: data.route,
    ...text("body"),
    ...text("tag"),
    ...text("iconDataUrl"),
    attention: data.attention === true,
  };
}

export function offerNotifications(host: Host): void {
  const { toolkit, log } = host;
  const notifier = createNativeNotifier({
    toolkit,
    protocol: PROTOCOL,
    iconDir: join(toolkit.app.getPath("temp"), "ulmera-notification-icons"),
    onActivate: (url) => handleDeepLink(host, url),
    onAttention() {
      const window = liveWindow(host);
      // A user who already has the window in front needs no flashing.
      if (window && !window.isFocused()) window.flashFrame(true);
    },
    log: (message) => log("runtime", "warn", message),
  });
  handleIpc(host, "show_notification", (data) => notifier.show(readRequest(data)));
}
