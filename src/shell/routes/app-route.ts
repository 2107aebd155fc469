import type { createHashRouter } from "react-router";

export type AppRouter = ReturnType<typeof createHashRouter>;

/** The route whose addresses are those of the signed-in app. */
export const APP_ROUTE_ID = "app";
