import type { PageRoute } from "@/shell/routes/page-route";

export const routes: readonly PageRoute[] = [
  {
    path: "/call/:secret",
    hasSlots: true,
    load: async () => (await import("./GuestCallPage")).GuestCallPage,
  },
];
