import { currentSession } from "@/identity/identity";
import { useValue } from "@/lib/store/hooks";
import { ValueStore } from "@/lib/store/value-store";
import { isAppReady } from "@/shell/app-ready";
import { loadStartPart } from "@/shell/stale-code";

type SignedInApp = typeof import("./signed-in-app");

/** The client and the screens, or why they can't be had. Nobody needs them before signing in. */
const loaded = new ValueStore<{ app?: SignedInApp; error?: unknown }>({});
let isAskedFor = false;

async function load(): Promise<void> {
  isAskedFor = true;
  try {
    const app = await loadStartPart(() => import("./signed-in-app"));
    app.startClient();
    loaded.set({ app });
  } catch (error) {
    loaded.set({ error });
  }
}

/** Loads the signed-in app as soon as there is a session. */
export function loadAppWithSession(): void {
  isAppReady.set(false);
  currentSession.subscribe((session) => {
    if (session && !isAskedFor) void load();
  });
}

/**
 * The loaded app. Not a lazy component: React would keep a loading page that it has shown for a
 * moment longer than it takes.
 */
export function useSignedInApp(): SignedInApp | undefined {
  const { app, error } = useValue(loaded);
  if (error) throw error;
  return app;
}
