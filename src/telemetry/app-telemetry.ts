import { appCommit, appConfig, appVersion } from "@/lib/app-config";
import { hasDesktopBridge } from "@/lib/desktop";
import { telemetryConsent } from "./consent";
import type { CaptureOptions, SnapshotOptions, SnapshotResult } from "./errors/types";
import type { LogLevelName } from "./log-levels";
import {
  type Attributes,
  type OperationHandle,
  OperationTelemetry,
  safeCall,
  type TelemetrySink,
} from "./operations";
import type { TraceCarrier } from "./trace-carrier";

/** The page's telemetry client: what the facade passes its calls to while one runs. */
export type PageTelemetryClient = {
  /** Records operations of whoever is signed in now, and of nobody else later. */
  headless(): TelemetrySink;
  event(name: string, attributes?: Attributes): void;
  state(name: string, read: () => unknown): () => void;
  capture(error: unknown, options?: CaptureOptions): void;
  log(namespace: string, level: LogLevelName, message: string, data?: object): void;
  setAccount(accountId: string | null): Promise<void>;
  transition(name: string, previous: unknown, current: unknown): void;
  snapshot(options?: SnapshotOptions): SnapshotResult;
  flush(): Promise<void>;
  stats(): unknown;
  deliveryStats(): unknown;
  shutdown(): Promise<void>;
};

export type PageTelemetryOptions = {
  service: string;
  version: string;
  commit: string;
  environment: string;
};
export type PageTelemetryFactory = (options: PageTelemetryOptions) => Promise<PageTelemetryClient>;

/**
 * Nobody looks at an empty page for telemetry's sake. It has this long, or twice as long as the app's own
 * code took: that tells how slow machine and line are.
 */
const leastStartMs = 1000;

let client: PageTelemetryClient | null = null;
let starting: Promise<void> | null = null;

const ask = <T>(use: (current: PageTelemetryClient) => T): T | undefined =>
  client ? safeCall(() => use(client as PageTelemetryClient), undefined) : undefined;

/**
 * The one object through which the page records telemetry. Every member reads the current client at
 * the call, does nothing while there is none, and never throws.
 */
export const appTelemetry = {
  operation: (name: string, attributes: Attributes = {}, parent?: TraceCarrier): OperationHandle =>
    new OperationTelemetry(appTelemetry.headless()).start(name, attributes, parent),
  headless: (): TelemetrySink | null => ask((to) => to.headless()) ?? null,
  event: (name: string, attributes: Attributes = {}) => ask((to) => to.event(name, attributes)),
  capture: (error: unknown, options?: CaptureOptions) => ask((to) => to.capture(error, options)),
  log: (namespace: string, level: LogLevelName, message: string, data?: object) =>
    ask((to) => to.log(namespace, level, message, data)),
  setAccount: (accountId: string | null) => ask((to) => to.setAccount(accountId)),
  state: (name: string, read: () => unknown) => ask((to) => to.state(name, read)) ?? (() => {}),
  transition: (name: string, previous: unknown, current: unknown) =>
    ask((to) => to.transition(name, previous, current)),
  active: (): boolean => client !== null,
  snapshot: (options?: SnapshotOptions) => ask((to) => to.snapshot(options)),
  flush: () => ask((to) => to.flush()),
  stats: () => ask((to) => to.stats()),
  deliveryStats: () => ask((to) => to.deliveryStats()),
};

const wait = (milliseconds: number) =>
  new Promise<void>((resolve) => setTimeout(resolve, milliseconds));

async function start(
  createClient: PageTelemetryFactory,
  application: Promise<unknown>,
): Promise<void> {
  try {
    const startedAt = performance.now();
    const limit = new Promise<null>((resolve) => {
      application.then(
        async () => {
          const tookMs = performance.now() - startedAt;
          await wait(Math.max(leastStartMs - tookMs, tookMs));
          resolve(null);
        },
        // Nobody waits without the app, and its makers should know.
        () => {},
      );
    });
    const creating = createClient({
      service: location.protocol === "file:" ? "ulmera-desktop-renderer" : "ulmera-web",
      version: appVersion,
      commit: appCommit,
      environment: appConfig.iam.environment,
    });
    const created = await Promise.race([creating, limit]);
    if (!created) {
      creating.then(
        (late) => late.shutdown(),
        () => {},
      );
      throw new Error("telemetry didn't start in time");
    }
    if (!telemetryConsent.get()) return await created.shutdown(); // refused meanwhile
    client = created;
    appTelemetry.event("app.bootstrap.started");
  } catch (error) {
    console.warn("[telemetry] initialization failed", error);
  }
}

/**
 * Starts telemetry once, when the build has it and the user hasn't refused. `application` is the code
 * that waits for it. Never fails.
 */
export function ensureTelemetryStarted(
  createClient?: PageTelemetryFactory,
  application: Promise<unknown> = Promise.resolve(),
): Promise<void> {
  if (!createClient || !appConfig.telemetry.enabled || !telemetryConsent.get())
    return Promise.resolve();
  starting ??= start(createClient, application);
  return starting;
}

/** Opting out ends telemetry now; opting in waits for the next page load. */
export async function setTelemetryConsent(enabled: boolean): Promise<void> {
  telemetryConsent.set(enabled);
  if (hasDesktopBridge) {
    try {
      await globalThis.desktopBridge?.invoke("set_telemetry_consent", { enabled });
    } catch {
      // The choice made here stands; the host asks again at its next start.
    }
  }
  if (enabled) return;
  const leaving = client;
  client = null;
  starting = null;
  await leaving?.shutdown();
}

export function relaunchApp(): void {
  if (hasDesktopBridge) void globalThis.desktopBridge?.invoke("relaunch_app");
  else location.reload();
}
