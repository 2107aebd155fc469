/** The address of the service: absolute as configured, or on the page's own host. */
export function resolveWsUrl(configured: string): string {
  if (/^wss?:\/\//.test(configured)) return configured;
  if (!location.protocol.startsWith("http")) {
    throw new Error(
      "ulmera.wsUrl: относительный URL не работает вне http(s). " +
        "Десктопному приложению нужен VITE_WS_URL при сборке.",
    );
  }
  const url = new URL(configured, location.href);
  url.protocol = url.protocol === "https:" ? "wss:" : "ws:";
  return url.href;
}
