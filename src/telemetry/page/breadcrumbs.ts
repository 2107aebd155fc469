/*
 * Wraps the page's fetch, XMLHttpRequest and history functions and hands a record of requests and
 * address changes to a client's addBreadcrumb. The installer builds one `describe`, which decides
 * whether a request is told and under which address, and one `record`, through which the three
 * watchers tell. Each watcher returns the step that takes its wrappers off; `remove` runs these in
 * reverse, when called or when the client is disposed of. A mark on the window lets one
 * installation stand at a time, so the next has to wait until the former is removed.
 */
import { type Context, context } from "@opentelemetry/api";
import type { ErrorClient } from "../errors/types";

/* Remembers requests and moves of the page, so that an error tells what came before it. */

export type BrowserBreadcrumbOptions = {
  readonly fetch: boolean;
  readonly xhr: boolean;
  readonly navigation: boolean;
  /** Requests to these aren't remembered; those to a collector never are. */
  readonly excludeUrls: readonly string[];
};

type Fetch = typeof globalThis.fetch & { readonly __original?: typeof globalThis.fetch };
type Described = { readonly url: string; readonly method: string };
type Undo = () => void;
type Remember = (name: string, data: object, at: Context) => void;

/**
 * Symbol.for looks in a registry shared by the whole page, so a second loaded copy of this module
 * finds the same mark.
 */
const mark = Symbol.for("skelwin.browser-breadcrumbs.v1");

/** An address without what may be secret in it. */
export function telemetryUrlKey(address: string | URL): string {
  // Query, fragment and credentials are dropped: "/items?id=7#top" becomes the page's origin plus
  // "/items". Relative addresses count from the current page.
  const { protocol, origin, pathname } = new URL(address, location.href);
  if (protocol !== "http:" && protocol !== "https:") throw new TypeError("unsupported_url");
  return origin + pathname;
}

export function installBrowserBreadcrumbs(
  client: Pick<ErrorClient, "onDispose"> & {
    addBreadcrumb(name: string, data: object, options: { readonly context: Context }): void;
  },
  options: BrowserBreadcrumbOptions,
): Undo {
  const page = window as Window & { [mark]?: object };
  if (page[mark]) throw new Error("browser_instrumentation_already_owned");
  const owner = {};
  page[mark] = owner;
  const undo: Undo[] = [];
  let isRemoved = false;
  // Does nothing until the client has given the real one, because `remove` may run earlier, when a
  // watcher fails to install.
  let forget: Undo = () => {};

  const remove = () => {
    if (isRemoved) return;
    isRemoved = true;
    forget();
    for (const step of undo.reverse()) {
      try {
        step();
      } catch {
        // The others are still undone.
      }
    }
    if (page[mark] === owner) delete page[mark];
  };
  const record: Remember = (name, data, at) => {
    // A wrapper that somebody else has wrapped in turn can't be taken off. It stays in the chain
    // and tells nothing from then on.
    if (isRemoved) return;
    try {
      client.addBreadcrumb(name, data, { context: at });
    } catch {
      // No request fails because it can't be remembered.
    }
  };

  try {
    // Inside the try, so that an address that can't be parsed also releases the mark before the
    // error goes on.
    const excluded = new Set(options.excludeUrls.map(telemetryUrlKey));
    const describe: Describe = (address, method) => {
      try {
        const url = telemetryUrlKey(address);
        // Matches the end of the path: "/telemetry/v1/logs/" is left out, "/v1/logs/7" is
        // remembered.
        if (excluded.has(url) || /\/v1\/(?:logs|traces|metrics)\/?$/.test(url)) return undefined;
        return { url, method: method.toUpperCase() };
      } catch {
        return undefined;
      }
    };
    if (options.fetch) undo.push(watchFetch(describe, record));
    if (options.xhr) undo.push(watchRequests(describe, record));
    if (options.navigation) undo.push(watchNavigation(record));
    forget = client.onDispose(remove);
  } catch (error) {
    remove();
    throw error;
  }
  return remove;
}

type Describe = (address: string | URL, method: string) => Described | undefined;

function watchFetch(describe: Describe, record: Remember): Undo {
  const previous: Fetch = window.fetch;
  const wrapper = (...args: Parameters<typeof fetch>): Promise<Response> => {
    const [target, init] = args;
    const described =
      target instanceof Request
        ? describe(target.url, target.method)
        : describe(target, init?.method ?? "GET");
    // Taken before the call, since another context may be active by the time the answer comes.
    const [startedAt, at] = [performance.now(), context.active()];
    const answer = previous.apply(window, args);
    if (!described) return answer;
    const tell = (outcome: object) =>
      record(
        "http.fetch",
        { ...described, ...outcome, durationMs: performance.now() - startedAt },
        at,
      );
    // Settles once the status and headers are there, so the duration leaves out reading the body.
    // The caller gets the same response or the same error.
    return answer.then(
      (response) => {
        tell({ status: response.status });
        return response;
      },
      (error) => {
        tell({ outcome: "failed" });
        throw error;
      },
    );
  };
  // The collector's exporter goes past all wrappers by it.
  Object.defineProperty(wrapper, "__original", { value: previous.__original ?? previous });
  window.fetch = wrapper;
  return () => {
    // Put back only while ours is outermost; otherwise a wrapper installed later would be lost.
    if (window.fetch === wrapper) window.fetch = previous;
  };
}

const requestEnds = ["load", "error", "abort", "timeout"] as const;

function watchRequests(describe: Describe, record: Remember): Undo {
  const type = XMLHttpRequest.prototype;
  const { open, send } = type;
  const described = new WeakMap<XMLHttpRequest, Described>();
  /** What takes the listeners off a request that runs. */
  const pending = new Map<XMLHttpRequest, Undo>();

  const openWrapper = function (this: XMLHttpRequest, ...args: unknown[]) {
    // The real open goes first: if it throws, the former description stays as it was.
    open.apply(this, args as Parameters<typeof open>);
    const request = describe(String(args[1]), String(args[0]));
    if (request) described.set(this, request);
    else described.delete(this);
  };
  const sendWrapper = function (this: XMLHttpRequest, ...args: Parameters<typeof send>) {
    // A request opened again while running fires no end event for its first run, so the listeners
    // of that run come off here.
    pending.get(this)?.();
    const request = described.get(this);
    if (request) {
      const [startedAt, at] = [performance.now(), context.active()];
      const onEnd = () => {
        stop();
        const { status } = this;
        record("http.xhr", { ...request, status, durationMs: performance.now() - startedAt }, at);
      };
      const stop = () => {
        for (const end of requestEnds) this.removeEventListener(end, onEnd);
        pending.delete(this);
      };
      for (const end of requestEnds) this.addEventListener(end, onEnd);
      pending.set(this, stop);
    }
    try {
      send.apply(this, args);
    } catch (error) {
      // No end event follows a send that throws.
      pending.get(this)?.();
      throw error;
    }
  };
  type.open = openWrapper;
  type.send = sendWrapper;
  return () => {
    if (type.open === openWrapper) type.open = open;
    if (type.send === sendWrapper) type.send = send;
    for (const stop of [...pending.values()]) stop();
  };
}

function watchNavigation(record: Remember): Undo {
  const tell = () => {
    try {
      record("navigation", { url: telemetryUrlKey(location.href) }, context.active());
    } catch {
      // The page of the desktop app is a file and has no address to tell.
    }
  };
  // These two fire no event of their own, hence the wrappers; popstate and hashchange cover the
  // other moves.
  const undo = (["pushState", "replaceState"] as const).map((name) => {
    const previous = history[name];
    const wrapper: typeof previous = (...args) => {
      // Must come first, as `tell` reads the new address from location.
      previous.apply(history, args);
      tell();
    };
    history[name] = wrapper;
    return () => {
      if (history[name] === wrapper) history[name] = previous;
    };
  });
  for (const event of ["popstate", "hashchange"]) window.addEventListener(event, tell);
  return () => {
    for (const step of undo) step();
    for (const event of ["popstate", "hashchange"]) window.removeEventListener(event, tell);
  };
}
