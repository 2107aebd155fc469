import { lazyPart } from "@/shell/lazy-part";

/** The call itself. With it comes most of the app's code, which the way in can do without. */
export const GuestRoom = lazyPart(async () => (await import("./GuestRoom")).GuestRoom);

/** Comes while guests give their name. What fails now is tried again when they join. */
export async function loadGuestRoomAhead(): Promise<void> {
  await Promise.all([GuestRoom.load(), import("@/client/boot/boot-client")]);
  const { loadCallRoom } = await import("../room/entry");
  loadCallRoom();
}
