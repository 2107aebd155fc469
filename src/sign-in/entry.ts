import type { ComponentType } from "react";
import type { screens } from "./screens";

export { AuthLoadingPage } from "./AuthLoadingPage";

type SignInPath = keyof typeof screens;
type ScreenPath = SignInPath | "/security";

/** The addresses at which people sign in, register, and recover or protect their account. */
export const screenPaths: readonly ScreenPath[] = [
  "/auth",
  "/register",
  "/forgot-password",
  "/flow",
  "/security",
];

/**
 * Who is signed in needs no screen for signing in; who isn't gets all of them at once, whatever the line
 * does. Those of the security flow are seldom needed, and never without the service.
 */
export async function loadScreen(path: ScreenPath): Promise<ComponentType> {
  if (path !== "/security") return (await import("./screens")).screens[path];
  return (await import("./security/entry")).SecurityFlowPage;
}
