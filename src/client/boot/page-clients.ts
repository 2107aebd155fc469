/*
 * Builds the two kinds of client a page can have, both by handing options to
 * `createHeadlessClient`. A signed-in user gets an offline cache, stored cursors and links to
 * other tabs, while a guest gets none of these and lives in memory. Both share one `onEphemeral`,
 * which passes events to the listeners registered for the page. Neither client is started here.
 */
import { ClientPlatform } from "@proto/ulmera/v1/domain/news_pb";
import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import { appBuild, appConfig, appVersion } from "@/lib/app-config";
import { hasDesktopBridge } from "@/lib/desktop";
import { once } from "@/lib/once";
import type { NewsContext } from "@/schema/news-visibility";
import { appTelemetry } from "@/telemetry/app-telemetry";
import { OperationTelemetry } from "@/telemetry/operations";
import type { AuthLostListener } from "@/wire/interceptors/auth";
import { CursorStorage } from "../cache/cursor-storage";
import { idbKvStore } from "../cache/idb-kv-store";
import { cacheKeyProvider } from "../cache/key-providers";
import { ephemeralListeners } from "../current-client";
import type { Notify } from "../tasks/notices";
import type { AuthAdapter } from "./auth-adapter";
import { createHeadlessClient, type HeadlessClient } from "./headless-client";
import { resolveWsUrl } from "./ws-url";

const newsClientContext: NewsContext = {
  platform: hasDesktopBridge ? ClientPlatform.DESKTOP : ClientPlatform.WEB,
  appVersion,
};

/** Asks the browser not to throw the cache away when the disk gets full. */
export const requestPersistentStorage = once(async () => {
  // Without an answer the cache is kept as long as there is room.
  const isGranted = await globalThis.navigator?.storage?.persist?.().catch(() => true);
  // Only a plain refusal is logged: a browser without this API gives `undefined`, and a request
  // that failed counts as granted.
  if (isGranted === false) console.info("[cache] storage.persist() denied");
});

const onEphemeral = (event: EphemeralEvent): void => {
  // Goes through a copy, so a listener may add or remove listeners while the event is handed
  // round.
  for (const listener of [...ephemeralListeners]) listener(event);
};

/** The client of a signed-in user, not started yet. */
export function createSignedInClient(
  userId: string,
  auth: AuthAdapter,
  options: { onAuthLost: AuthLostListener; notify: Notify },
): HeadlessClient {
  // Not awaited: the client is made without waiting for the browser's answer.
  void requestPersistentStorage();
  const telemetry = appTelemetry.headless();
  // The namespaces of the tabs and of the cursors and the keys of the cache all come from
  // `userId`, which keeps two users of one browser apart.
  return createHeadlessClient({
    ...options,
    telemetry,
    auth,
    url: resolveWsUrl(appConfig.ulmera.wsUrl),
    multitab: { namespace: `ulmera:${userId}`, coordinator: { build: appBuild } },
    cursorStorage: new CursorStorage({
      store: idbKvStore(),
      namespace: userId,
      telemetry: new OperationTelemetry(telemetry),
    }),
    offlineCache: { keys: cacheKeyProvider(userId), selfId: userId },
    news: newsClientContext,
    onEphemeral,
  });
}

/**
 * The token goes only into `auth`; the other two members are passed on together as `guest`, and
 * their presence is what makes the client a guest's.
 */
export type GuestPass = { token: string; selfId: string; timelineId: string };

/** The client of somebody who follows a call link without an account. */
export const createGuestClient = (
  { token, ...guest }: GuestPass,
  onAuthLost: AuthLostListener,
): HeadlessClient =>
  createHeadlessClient({
    telemetry: appTelemetry.headless(),
    url: resolveWsUrl(appConfig.ulmera.wsUrl),
    auth: { getToken: () => token },
    guest,
    onAuthLost,
    onEphemeral,
  });
