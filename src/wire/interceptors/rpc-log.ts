import { deviceTexts } from "@/lib/store/kept-texts";
import type { Interceptor } from "../rpc-call";

/** Developers switch the log on for their own browser; the global flag wins over the stored key. */
export function isRpcLogEnabled(): boolean {
  const flag = (globalThis as { __ULMERA_RPC_LOG__?: unknown }).__ULMERA_RPC_LOG__;
  if (typeof flag === "boolean") return flag;
  return deviceTexts.read("ulmera:rpclog") === "1";
}

/** Writes calls to the console, one pair of lines for each, however often it is tried. */
export const rpcLogInterceptor: Interceptor = (next) => async (call) => {
  if (!isRpcLogEnabled()) return next(call);
  const { name } = call.method;
  const startedAt = performance.now();
  const outcome = (sign: string) =>
    `[ulmera:rpc ${sign}] ${name} (${Math.round(performance.now() - startedAt)}ms)`;
  console.info(`[ulmera:rpc →] ${name}`, call.stream ? "(stream)" : withoutSecrets(call.message));
  try {
    const result = await next(call);
    if (!result.stream) console.info(outcome("←"), withoutSecrets(result.message));
    return result;
  } catch (error) {
    console.warn(outcome("✗"), error);
    throw error;
  }
};

/** A copy for reading: the tokens and secrets of bots, calls, files and links let anybody in. */
function withoutSecrets(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (typeof value !== "object" || value === null || value instanceof Uint8Array) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, member]) => [
      name,
      /token|secret/i.test(name) ? "…" : withoutSecrets(member),
    ]),
  );
}
