import { appConfig } from "@/lib/app-config";

/** Where the page's collector is: as configured, else beside the page, else beside the service. */
export function resolveTelemetryEndpoint(): string {
  const { endpoint } = appConfig.telemetry;
  if (endpoint) return new URL(endpoint, location.href).href.replace(/\/$/, "");
  if (/^https?:$/.test(location.protocol)) return `${location.origin}/telemetry`;
  // The desktop app loads the page from a file.
  const { protocol, host } = new URL(appConfig.ulmera.wsUrl);
  return `${protocol === "wss:" ? "https:" : "http:"}//${host}/telemetry`;
}
