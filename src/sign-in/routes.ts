import type { PageRoute } from "@/shell/routes/page-route";

const signInPaths = ["/auth", "/register", "/forgot-password", "/flow"] as const;

/**
 * Who is signed in needs no screen for signing in; who isn't gets all of them at once, whatever the line
 * does. Those of the security flow are seldom needed, and never without the service.
 */
export const routes: readonly PageRoute[] = [
  ...signInPaths.map((path) => ({
    path,
    isOfStart: true,
    load: async () => (await import("./screens")).screens[path],
  })),
  { path: "/security", load: async () => (await import("./security/entry")).SecurityFlowPage },
];
