/*
 * Runs the sign-in routes under a hash router, with a small page in place of whatever lies behind
 * them. Any path that the sign-in routes don't claim reaches SignedInPage, which sends a visitor
 * without a user to /auth together with the path they wanted.
 */
import "../src/app/app.css";
import { MotionConfig } from "motion/react";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { createHashRouter, Navigate, RouterProvider, useLocation } from "react-router";
import { withReturnPath } from "@/identity/auth-urls";
import { useSession } from "@/identity/identity";
import { loadPublicConfig } from "@/identity/public-config";
import { resumeAuthFlowOnce, startSecurityFlowResume } from "@/identity/resume-flows";
import { AuthLoadingPage } from "@/sign-in/entry";
import { routes } from "@/sign-in/routes";
import { Button } from "@/ui/controls/Button";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import "@/ui/theme/text-scale";
import { installTheme } from "@/ui/theme/theme";
import { trackVisualViewport } from "@/ui/viewport";

/** Stands for the whole app: tells who is signed in and where they got to. */
function SignedInPage() {
  const { user, isLoading, signOut } = useSession();
  const { pathname, search } = useLocation();
  // Has to come before the check for a user: while the session loads there may be none yet, and a
  // signed-in person would be sent away.
  if (isLoading) return <AuthLoadingPage />;
  // Takes the query along with the path. Replacing the history entry keeps Back from landing on a
  // page that redirects again.
  if (!user) return <Navigate to={withReturnPath("/auth", pathname + search)} replace />;
  return (
    <main className="grid gap-4 p-5">
      <h1>{user.email}</h1>
      <p>{pathname}</p>
      <Button className="justify-self-start" onClick={() => void signOut()}>
        Sign out
      </Button>
    </main>
  );
}

const router = createHashRouter([
  {
    HydrateFallback: AuthLoadingPage,
    children: [
      ...routes.map(({ path, load }) => ({
        path,
        // Fetches a page's code only when its route is first matched; load resolves to the
        // component itself, which the router expects under Component.
        lazy: async () => ({ Component: await load() }),
      })),
      { path: "*", Component: SignedInPage },
    ],
  },
]);

installTheme();
trackVisualViewport();
void loadPublicConfig();
void resumeAuthFlowOnce();
void startSecurityFlowResume();
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <MotionConfig reducedMotion="user">
      <TooltipProvider>
        <RouterProvider router={router} />
      </TooltipProvider>
    </MotionConfig>
  </StrictMode>,
);
