import { createHashRouter, Outlet } from "react-router";
import { AuthLoadingPage, loadScreen, screenPaths } from "@/identity/screens/entry";
import { useDeepLinks } from "@/shell/links/use-deep-links";
import { APP_ROUTE_ID, type AppRouter } from "@/shell/routes/app-route";
import { loadPart } from "@/shell/stale-code";
import { useSignedInApp } from "./load-signed-in-app";
import { AuthGuard } from "./routes/AuthGuard";
import { RouteErrorScreen } from "./routes/RouteErrorScreen";
import { StartGate } from "./routes/StartGate";

function Root() {
  useDeepLinks();
  return <Outlet />;
}

function GuardedApp() {
  const app = useSignedInApp();
  return (
    <AuthGuard>{app ? <app.SignedInApp router={appRouter} /> : <AuthLoadingPage />}</AuthGuard>
  );
}

/** A fragment that is no route, such as the rest of a link from the mailbox, must not become one. */
function dropForeignFragment(): void {
  const { hash, pathname, search } = location;
  if (hash && !hash.startsWith("#/")) history.replaceState(history.state, "", pathname + search);
}

dropForeignFragment();

export const appRouter: AppRouter = createHashRouter([
  {
    Component: Root,
    ErrorBoundary: RouteErrorScreen,
    HydrateFallback: AuthLoadingPage,
    children: [
      { path: "/", Component: StartGate },
      ...screenPaths.map((path) => ({
        path,
        lazy: async () => ({ Component: await loadPart(() => loadScreen(path)) }),
      })),
      { id: APP_ROUTE_ID, path: "*", Component: GuardedApp },
    ],
  },
]);
