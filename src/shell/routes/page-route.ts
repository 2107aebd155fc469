import type { ComponentType } from "react";

/**
 * A page beside the signed-in app, for whoever has its address. A folder brings its own in a file
 * `routes.ts`: the app knows them from the first moment, and loads nothing for them before.
 *
 *     export const routes: readonly PageRoute[] = [
 *       { path: "/call/:secret", load: async () => (await import("./CallPage")).CallPage },
 *     ];
 */
export type PageRoute = {
  readonly path: string;
  readonly load: () => Promise<ComponentType>;
  /** Where the app may begin: its texts are there from the start. */
  readonly isOfStart?: boolean;
};
