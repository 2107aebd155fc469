/*
 * Follows gestures, failed validations, resources that don't load and some of the browser's own
 * timings across the whole document, and passes each to the recorder it is given. Elements are
 * reduced to tag, role and slot first, so text and field values stay out of the record. One call
 * starts all sources, and they run until the function it returns is called.
 */
import type { Attributes } from "../operations";

type Recorder = {
  event(name: string, attributes?: Attributes): void;
  capture(error: unknown, options: object): void;
  state(name: string, read: () => unknown): () => void;
};

/** What was touched, and nothing of what it says. */
function describe(target: EventTarget | null) {
  const element = target instanceof Element ? target : null;
  return {
    tag: element?.tagName ?? "unknown",
    role: element?.getAttribute("role") ?? "",
    slot: element?.getAttribute("data-slot") ?? "",
  };
}

const gestures = { click: "ui.click", submit: "ui.submit", invalid: "ui.validation.failed" };
const measured = ["navigation", "longtask", "largest-contentful-paint"];

/** Records what the user does with the page, and what it can't load. Gives the function that stops. */
export function installUiInstrumentation(recorder: Recorder): () => void {
  const event: Recorder["event"] = (name, attributes) => recorder.event(name, attributes);
  const stop = new AbortController();
  // Capture is needed: `invalid` and the `error` of a resource don't bubble. The signal lets one
  // abort remove every listener.
  const listening = { capture: true, signal: stop.signal };
  for (const [type, name] of Object.entries(gestures)) {
    document.addEventListener(type, ({ target }) => event(name, describe(target)), listening);
  }
  window.addEventListener(
    "error",
    ({ target }) => {
      // Uncaught script errors have the window as target and are left out here; a resource's error
      // has its element.
      if (target === window || !(target instanceof Element)) return;
      const element = describe(target);
      const code = target instanceof HTMLMediaElement ? (target.error?.code ?? null) : null;
      recorder.capture(new Error(`resource failed: ${element.tag}`), {
        handled: true,
        groupKey: "browser.resource",
        state: { ...element, code },
      });
    },
    listening,
  );

  const fields = new MutationObserver((changes) => {
    for (const { target, oldValue } of changes) {
      // The value is read now, the old one comes from the change: from null to "true" counts,
      // "true" written again doesn't.
      const isInvalid = (target as Element).getAttribute("aria-invalid") === "true";
      if (isInvalid && oldValue !== "true") event("ui.validation.failed", describe(target));
    }
  });
  fields.observe(document, {
    subtree: true,
    attributeFilter: ["aria-invalid"],
    attributeOldValue: true,
  });

  const forget = recorder.state("browser", () => ({
    online: navigator.onLine,
    visibility: document.visibilityState,
    viewport: { width: innerWidth, height: innerHeight, pixelRatio: devicePixelRatio },
    language: navigator.language,
    hardwareConcurrency: navigator.hardwareConcurrency,
    theme: document.documentElement.className,
  }));
  const observers = observePerformance(event);
  return () => {
    stop.abort();
    fields.disconnect();
    forget();
    for (const observer of observers) observer.disconnect();
  };
}

function observePerformance(event: Recorder["event"]): PerformanceObserver[] {
  // Without this API the list is empty and nothing is observed.
  const known = globalThis.PerformanceObserver?.supportedEntryTypes ?? [];
  return measured
    .filter((type) => known.includes(type))
    .map((type) => {
      const observer = new PerformanceObserver((list) => {
        for (const { entryType, duration, startTime } of list.getEntries()) {
          event(`browser.performance.${entryType}`, { durationMs: duration, startMs: startTime });
        }
      });
      // With `buffered`, entries from before this call arrive too; it goes with a single `type`,
      // hence an observer for each.
      observer.observe({ type, buffered: true });
      return observer;
    });
}
