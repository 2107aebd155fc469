import { loadEnv, type Plugin } from "vite";

/** `vite build --mode desktop` makes the page of the packaged desktop app, which is a file. */
export const DESKTOP_MODE = "desktop";

/** A page of a service finds these where it comes from. */
const needed = {
  VITE_IAM_BASE_URL: /^https?:\/\/./,
  VITE_WS_URL: /^wss?:\/\/./,
  VITE_WEB_BASE_URL: /^https?:\/\/./,
} as const;

/** Refuses to build a desktop page that nothing could connect, and whose links would lead nowhere. */
export const desktopPage = (): Plugin => ({
  name: "desktop-page",
  apply: "build",
  config(_, { mode }) {
    if (mode !== DESKTOP_MODE) return;
    const env = loadEnv(mode, process.cwd());
    const missing = Object.entries(needed).flatMap(([name, form]) =>
      form.test(env[name] ?? "") ? [] : name,
    );
    if (missing.length === 0) return;
    throw new Error(`The desktop app's page is a file: it needs the full ${missing.join(", ")}.`);
  },
});
