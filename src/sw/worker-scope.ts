/* The part of a service worker's surroundings that ours uses: those of a page and of a worker can't be
declared for one program. */

type ExtendableEvent = Event & { waitUntil(work: Promise<unknown>): void };

export type FetchEvent = ExtendableEvent & {
  readonly request: Request;
  respondWith(response: Promise<Response>): void;
};

export type InstallEvent = ExtendableEvent & {
  /** Not every browser has it. */
  addRoutes?(
    routes: { condition: { urlPattern: { pathname: string } }; source: "network" }[],
  ): Promise<void>;
};

type NotificationEvent = ExtendableEvent & { readonly notification: Notification };

type WindowClient = {
  readonly url: string;
  postMessage(message: object): void;
  focus(): Promise<unknown>;
};

type Events = {
  install: InstallEvent;
  activate: ExtendableEvent;
  message: ExtendableEvent & { readonly data?: { readonly type?: string } };
  fetch: FetchEvent;
  notificationclick: NotificationEvent;
};

export type WorkerScope = {
  readonly registration: { readonly scope: string };
  readonly clients: {
    /** The one that was looked at last comes first. */
    matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<WindowClient[]>;
    openWindow(url: string): Promise<unknown>;
  };
  skipWaiting(): Promise<void>;
  addEventListener<Name extends keyof Events>(
    name: Name,
    listener: (event: Events[Name]) => void,
  ): void;
};
