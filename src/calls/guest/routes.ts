/*
 * Ties the path of a call link to the guest page, loaded on demand.
 */
import type { PageRoute } from "@/shell/routes/page-route";

export const routes: readonly PageRoute[] = [
  {
    path: "/call/:secret",
    load: async () => (await import("./GuestCallPage")).GuestCallPage,
  },
];
