import { appConfig } from "@/lib/app-config";
import { once } from "@/lib/once";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import type { PublicConfig } from "./api/config-api";
import { iamClient } from "./identity";

export const publicConfig = new ValueStore<PublicConfig | null>(null);
export const publicConfigLoading = new ValueStore(true);
/** The edition: for companies or for everybody. */
export const distributionMode = new ValueStore<"b2b" | "b2c">(appConfig.mode);
export const releaseCycle = new ValueStore<string | null>(null);

/** Fetches the public configuration, once per page. Without an answer the configured values stay. */
export const loadPublicConfig = once(async (): Promise<void> => {
  try {
    const { data } = await iamClient.config.getPublicConfig();
    if (data) publicConfig.set(data);
    const { distribution, cycle = null } = data?.metadata ?? {};
    if (!appConfig.modePinned) distributionMode.set(distribution === "b2b" ? "b2b" : "b2c");
    releaseCycle.set(cycle);
    globalThis.desktopBridge?.send("set_verbose_logs", cycle === "beta");
  } catch {
    // Out of reach. The sign-in screens say so, and a signed-in user needs nothing of it.
  } finally {
    publicConfigLoading.set(false);
  }
});

export function usePublicConfig() {
  return { config: useValue(publicConfig), isLoading: useValue(publicConfigLoading) };
}

export function useRegistrationMode() {
  const { config, isLoading } = usePublicConfig();
  return { mode: config?.registration?.mode ?? null, isLoading };
}
