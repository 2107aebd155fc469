import { lazyPart } from "@/shell/lazy-part";

/** The call itself. With it comes most of the app's code, which the way in can do without. */
export const GuestRoom = lazyPart(async () => (await import("./GuestRoom")).GuestRoom);
