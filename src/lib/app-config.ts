/** What a build is told about its surroundings. Empty addresses mean the page's own origin. */
export type AppConfig = {
  iam: { baseUrl: string; clientId: string; environment: string };
  ulmera: { wsUrl: string };
  web: {
    /** Base of share links. */
    baseUrl: string;
    /** Where the product presents itself; without one of its own, where the app lies. */
    siteUrl: string;
    /** Who answers questions. Without it nobody is offered. */
    supportEmail: string;
  };
  /** Where the installers of the desktop app lie. Without it none are offered. */
  releases: { baseUrl: string };
  telemetry: { enabled: boolean; endpoint: string };
  /** The edition, until the public configuration names it. */
  mode: "b2b" | "b2c";
  /** The public configuration may not change the edition. */
  modePinned: boolean;
};

const env = import.meta.env ?? {};
const webBaseUrl: string = env.VITE_WEB_BASE_URL ?? globalThis.location?.origin ?? "";

export const appConfig: AppConfig = {
  iam: {
    baseUrl: env.VITE_IAM_BASE_URL ?? "",
    clientId: env.VITE_IAM_CLIENT_ID ?? "ulmera-web",
    environment: env.VITE_IAM_ENVIRONMENT ?? "",
  },
  ulmera: { wsUrl: env.VITE_WS_URL ?? "/ws" },
  web: {
    baseUrl: webBaseUrl,
    siteUrl: env.VITE_SITE_URL ?? webBaseUrl,
    supportEmail: env.VITE_SUPPORT_EMAIL ?? "",
  },
  releases: { baseUrl: env.VITE_RELEASES_BASE_URL ?? "" },
  telemetry: {
    enabled: env.VITE_TELEMETRY_ENABLED === "true",
    endpoint: env.VITE_TELEMETRY_ENDPOINT ?? "",
  },
  mode: env.VITE_MODE === "b2b" ? "b2b" : "b2c",
  modePinned: env.VITE_MODE_PINNED === "true",
};

export const appVersion: string = typeof __APP_VERSION__ === "string" ? __APP_VERSION__ : "";
export const appCommit: string = typeof __APP_COMMIT__ === "string" ? __APP_COMMIT__ : "";
/** Grows with every release, so that tabs know which of them is newer. */
export const appBuild: number = typeof __APP_BUILD__ === "number" ? __APP_BUILD__ : 0;
/** Such as "2027-01-31 18:40:12", in universal time. */
export const appBuiltAt: string = typeof __APP_BUILT_AT__ === "string" ? __APP_BUILT_AT__ : "";
