import { appVersion } from "@/lib/app-config";
import { hasDesktopBridge, isDesktopApp } from "@/lib/desktop";

export type AnalyticsEvent =
  | "login"
  | "register"
  | "call_join"
  | "call_start"
  | "call_leave"
  | "open_chat"
  | "send_invite"
  | "create_topic"
  | "create_peer"
  | "send_message"
  | "avatar_upload"
  | "onboarding_complete";
export type AnalyticsData = Record<string, string | number | boolean>;

type Payload = Record<string, unknown>;

declare global {
  /** The analytics script that the page's head may load. */
  var umami:
    | {
        track(event: string, data: AnalyticsData): unknown;
        identify(id: string, data: AnalyticsData): unknown;
      }
    | undefined;
  /** The script calls it with everything that it is about to send. */
  var beforeSendAnalytics: ((type: string, payload: Payload) => Payload) | undefined;
}

globalThis.beforeSendAnalytics = (_type, payload) =>
  isDesktopApp ? { ...payload, browser: "Ulmera Desktop" } : payload;

const context: AnalyticsData = {
  version: appVersion,
  platform: hasDesktopBridge ? "desktop" : "web",
};
let username: string | null = null;

/** Analytics never disturbs the page, whether the script is absent, broken or offline. */
async function quietly(use: () => unknown): Promise<void> {
  try {
    await use();
  } catch {}
}

export function trackAnalytics(event: AnalyticsEvent, data: AnalyticsData = {}): void {
  const named: AnalyticsData = username ? { username } : {};
  void quietly(() => globalThis.umami?.track(event, { ...context, ...named, ...data }));
}

export function identifyAnalytics(id: string, data: AnalyticsData = {}): void {
  void quietly(() => globalThis.umami?.identify(id, { ...context, ...data }));
}

export function setAnalyticsUsername(name: string | null): void {
  username = name;
}
