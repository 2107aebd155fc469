import { currentSession } from "@/identity/identity";
import { once } from "@/lib/once";

/** Loads the client and the screens, and starts the client. Nobody needs them before signing in. */
export const loadSignedInApp = once(async () => {
  const app = await import("./signed-in-app");
  app.startClient();
  return app;
});

/** Begins as soon as there is a session: the screens may still have to wait for it. */
export function loadAppWithSession(): void {
  currentSession.subscribe((session) => {
    // A failure is met again, and handled, where the screens are drawn.
    if (session) loadSignedInApp().catch(() => {});
  });
}
