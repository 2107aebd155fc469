import type { DataFor, DesktopChannel, ReplyOf } from "@/lib/desktop-channels";
import { appTelemetry } from "./app-telemetry";
import type { TraceCarrier } from "./trace-carrier";

/**
 * Asks the desktop host. In a browser it answers undefined at once. An error of the host arrives
 * marked `remoteTelemetry`, because the host has reported it already.
 */
export async function invokeDesktop<Channel extends DesktopChannel>(
  channel: Channel,
  payload?: DataFor<Channel>,
  parent?: TraceCarrier,
): Promise<ReplyOf<Channel> | undefined> {
  const bridge = globalThis.desktopBridge;
  if (!bridge) return undefined;
  const operation = appTelemetry.operation(`desktop.ipc.${channel}`, {}, parent);
  try {
    const answer = await bridge.invoke(channel, payload, operation.context);
    operation.end();
    return answer as ReplyOf<Channel>;
  } catch (error) {
    if (error instanceof Error && Object.isExtensible(error)) {
      Object.defineProperty(error, "remoteTelemetry", { value: true, configurable: true });
    }
    operation.end(error);
    throw error;
  }
}
