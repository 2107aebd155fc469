import type { ComponentType } from "react";
import type { screens } from "./screens";

export { AuthLoadingPage } from "./frame/AuthLoadingPage";

type ScreenPath = keyof typeof screens;

/** The addresses at which people sign in, register, and recover or protect their account. */
export const screenPaths: readonly ScreenPath[] = [
  "/auth",
  "/register",
  "/forgot-password",
  "/flow",
  "/security",
];

/** Who is signed in seldom needs these screens; who isn't gets all at once, whatever the line does. */
export const loadScreen = async (path: ScreenPath): Promise<ComponentType> =>
  (await import("./screens")).screens[path];
