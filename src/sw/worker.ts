import { dayMs } from "@/lib/durations";
import { answerFor, type KeptFile, keptKey, serverPaths } from "./plan";
import type { FetchEvent, InstallEvent, WorkerScope } from "./worker-scope";

declare const self: WorkerScope;
/** Put in by the build: the page, its fonts, icons and the code that every start needs. */
declare const __KEPT_FILES__: readonly KeptFile[];

const keptName = "ulmera-shell";
const codeName = "ulmera-assets";
const codeLimit = 120;
const codeAgeMs = 30 * dayMs;

const base = self.registration.scope;
const keyByUrl = new Map(
  __KEPT_FILES__.map((file) => [new URL(file.url, base).href, keptKey(file, base)]),
);
const pageKey = keyByUrl.get(new URL("index.html", base).href) ?? "";

/** Fetches what the older version doesn't have. All or nothing: half a page is none. */
async function install(): Promise<void> {
  const cache = await caches.open(keptName);
  await Promise.all(
    [...keyByUrl].map(async ([url, key]) => {
      if (await cache.match(key)) return;
      const response = await fetch(url, { cache: url === key ? "default" : "reload" });
      if (!response.ok) throw new Error(`${url}: ${response.status}`);
      await cache.put(key, response);
    }),
  );
}

/** The older version is gone, and with it whatever only that one had. */
async function clean(): Promise<void> {
  const cache = await caches.open(keptName);
  const keys = new Set(keyByUrl.values());
  const old = (await cache.keys()).filter(({ url }) => !keys.has(url));
  await Promise.all(old.map((request) => cache.delete(request)));
}

async function fromKept(key: string, request: Request): Promise<Response> {
  return (await caches.match(key, { cacheName: keptName })) ?? fetch(request);
}

const ageOf = (response: Response): number =>
  Date.now() - Date.parse(response.headers.get("date") ?? new Date().toUTCString());

async function keepCode(request: Request, response: Response): Promise<void> {
  const cache = await caches.open(codeName);
  try {
    await cache.put(request, response);
    const keys = await cache.keys();
    await Promise.all(keys.slice(0, -codeLimit).map((old) => cache.delete(old)));
  } catch {
    // The disk is full: other things need the room more.
    await caches.delete(codeName);
  }
}

async function fromCode(event: FetchEvent): Promise<Response> {
  const stored = await caches.match(event.request, { cacheName: codeName });
  if (stored && ageOf(stored) < codeAgeMs) return stored;
  const response = await fetch(event.request);
  if (response.status === 200) event.waitUntil(keepCode(event.request, response.clone()));
  return response;
}

/** Leads to a place in the app: in a window that is there already, else in a new one. */
async function openRoute(route: string): Promise<void> {
  const windows = await self.clients.matchAll({ type: "window", includeUncontrolled: true });
  const isApp = ({ url }: { url: string }) =>
    answerFor({ method: "GET", mode: "navigate", url }, base, () => false) === "page";
  const app = windows.find(isApp);
  if (!app) {
    await self.clients.openWindow(new URL(`#${route}`, base).href);
    return;
  }
  app.postMessage({ type: "OPEN_ROUTE", route });
  await app.focus();
}

/** The browser asks for it whenever it likes, and has it by itself when there is no connection. */
const tabIcon = new URL("icon.svg", base).pathname;

/**
 * What only the service answers passes by the worker: such requests, and answers that nobody reads to
 * their end, would keep it busy for minutes, and a newer one takes over only from one that is idle.
 */
const letServicePass = (event: InstallEvent) =>
  event.addRoutes?.(
    [...serverPaths.map((path) => `${path}*`), tabIcon].map((pathname) => ({
      condition: { urlPattern: { pathname } },
      source: "network",
    })),
  );

self.addEventListener("install", (event) => {
  event.waitUntil(Promise.all([install(), letServicePass(event)]));
});
self.addEventListener("activate", (event) => event.waitUntil(clean()));
self.addEventListener("message", ({ data }) => {
  if (data?.type === "SKIP_WAITING") void self.skipWaiting();
});
self.addEventListener("notificationclick", (event) => {
  const { notification } = event;
  notification.close();
  event.waitUntil(openRoute(notification.data.route));
});
self.addEventListener("fetch", (event) => {
  const { request } = event;
  const answer = answerFor(request, base, (url) => keyByUrl.has(url));
  if (answer === "page") event.respondWith(fromKept(pageKey, request));
  else if (answer === "code") event.respondWith(fromCode(event));
  else if (answer === "kept") {
    const { origin, pathname } = new URL(request.url);
    event.respondWith(fromKept(keyByUrl.get(origin + pathname) ?? "", request));
  }
});
