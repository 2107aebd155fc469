import { Fragment, type ReactNode } from "react";
import { useLocation } from "react-router";
import { withReturnPath } from "@/identity/auth-urls";
import { useSession } from "@/identity/identity";
import { Redirect } from "@/shell/routes/Redirect";
import { isReturnablePath } from "@/shell/routes/returnable-path";
import { AuthLoadingPage } from "@/sign-in/entry";

/** Lets only signed-in users through; others sign in first and come back when the link allows it. */
export function AuthGuard({ children }: { children: ReactNode }) {
  const { isLoading, user } = useSession();
  const { pathname, search } = useLocation();
  // Another tab may replace the user: the screens of the next one begin anew.
  if (user) return <Fragment key={user.id}>{children}</Fragment>;
  if (isLoading) return <AuthLoadingPage />;
  const returnPath = isReturnablePath(pathname) ? pathname + search : null;
  return <Redirect to={withReturnPath("/auth", returnPath)} />;
}
