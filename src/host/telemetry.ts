import { readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { isRecord } from "@/lib/is-record";
import { messageOf } from "@/lib/message-of";
import { createDesktopTelemetry } from "@/telemetry/host/client";
import type { DesktopTelemetry, DesktopTelemetryConfig } from "@/telemetry/host/types";
import type { Host, HostSetup } from "./context";
import { readJsonFile } from "./data/json-file";
import { handleIpc } from "./messages";
import type { ToolkitApp } from "./toolkit/types/app";

const consentFile = "telemetry-consent.json";

/** Only a refusal counts; a file that can't be read is none. */
const loadTelemetryConsent = (userData: string): boolean =>
  readJsonFile(join(userData, consentFile)).enabled !== false;

function readConfig({ page, bridge }: HostSetup): DesktopTelemetryConfig {
  const path = join(dirname(bridge), "telemetry-config.json");
  const config = JSON.parse(readFileSync(path, "utf8")) as DesktopTelemetryConfig;
  // A page that comes from a service has its collector there.
  return page.startsWith("http")
    ? { ...config, endpoint: new URL("/telemetry", page).href, environment: "dev" }
    : config;
}

/** Begins before all else, so that a start which fails is told too. Without a lock nothing is kept. */
export function startHostTelemetry(
  app: ToolkitApp,
  setup: HostSetup,
  { hasLock, warn }: { readonly hasLock: boolean; readonly warn: (message: string) => void },
): DesktopTelemetry {
  const userData = app.getPath("userData");
  try {
    const config = readConfig(setup);
    return createDesktopTelemetry(
      { ...config, enabled: config.enabled && loadTelemetryConsent(userData) },
      {
        outboxFolder: hasLock ? join(userData, "telemetry-errors") : undefined,
        privateFolders: [userData, app.getAppPath(), homedir()],
      },
    );
  } catch {
    warn("[telemetry] initialization failed");
    return createDesktopTelemetry({
      enabled: false,
      endpoint: "",
      version: app.getVersion(),
      commit: "unknown",
      environment: "unknown",
    });
  }
}

/** Whoever refuses is left alone at once; who agrees again is heard from the next start on. */
export function offerTelemetryConsent(host: Host): void {
  handleIpc(host, "set_telemetry_consent", (data) => {
    const enabled = isRecord(data) && Boolean(data.enabled);
    try {
      writeFileSync(join(host.userData, consentFile), JSON.stringify({ enabled }));
    } catch (error) {
      host.log("runtime", "error", `Failed to save telemetry consent: ${messageOf(error)}`);
    }
    if (!enabled) void host.telemetry.shutdown();
  });
}
