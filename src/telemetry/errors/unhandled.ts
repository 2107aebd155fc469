import type { ExceptionLocation, Mechanism } from "./records";

/** Every copy of this code that a page loads finds the same mark. */
const mark = Symbol.for("skelwin.auto-handlers.v1");

type Caught = (error: unknown, mechanism: Mechanism, location?: ExceptionLocation) => void;

/**
 * Tells of errors that nobody caught, until the function that comes back is called. Null when others
 * do that already: one error is one record.
 */
export function watchUnhandled(caught: Caught): (() => void) | null {
  const page = globalThis.window as (Window & { [mark]?: object }) | undefined;
  if (!page?.addEventListener) return () => {};
  if (page[mark]) return null;
  const owner = {};
  page[mark] = owner;

  const onError = (event: ErrorEvent) => {
    // A picture that didn't load is no error of the page.
    if (event.target !== event.currentTarget) return;
    const { filename, lineno: line, colno: column } = event;
    const location = { ...(filename && { url: filename }), line, column };
    caught(event.error ?? event.message, "window.error", location);
  };
  const onRejection = ({ reason }: PromiseRejectionEvent) => caught(reason, "unhandledrejection");
  page.addEventListener("error", onError);
  page.addEventListener("unhandledrejection", onRejection);
  return () => {
    page.removeEventListener("error", onError);
    page.removeEventListener("unhandledrejection", onRejection);
    if (page[mark] === owner) delete page[mark];
  };
}
