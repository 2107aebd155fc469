import { createHashRouter, Outlet } from "react-router";
import { useDeepLinks } from "@/shell/links/use-deep-links";
import { fillSlots } from "@/shell/requests/slots";
import { APP_ROUTE_ID, type AppRouter } from "@/shell/routes/app-route";
import type { PageRoute } from "@/shell/routes/page-route";
import { loadPart, loadStartPart } from "@/shell/stale-code";
import { AuthLoadingPage } from "@/sign-in/entry";
import { useSignedInApp } from "./load-signed-in-app";
import { AuthGuard } from "./routes/AuthGuard";
import { RouteErrorScreen } from "./routes/RouteErrorScreen";
import { StartGate } from "./routes/StartGate";

/** The `routes.ts` of all folders of screens. Whoever adds one adds nothing here. */
const broughtRoutes = Object.values(
  import.meta.glob<readonly PageRoute[]>(["../*/routes.ts", "../*/*/routes.ts"], {
    eager: true,
    import: "routes",
  }),
).flat();

fillSlots.take(() => {
  loadPart(() => import("./rooms")).catch(() => {}); // The page does without, and has said why.
});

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
      ...broughtRoutes.map(({ path, load, isOfStart }) => ({
        path,
        lazy: async () => ({ Component: await (isOfStart ? loadStartPart : loadPart)(load) }),
      })),
      { id: APP_ROUTE_ID, path: "*", Component: GuardedApp },
    ],
  },
]);
