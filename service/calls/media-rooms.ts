import type { CallGrant } from "@proto/ulmera/v1/domain/call_pb";

/** Somebody who is about to speak in a call. */
export type Speaker = {
  callId: string;
  userId: string;
  name: string;
  isGuest: boolean;
  grants: readonly CallGrant[];
  /** "http://host:port" as they reached the service. */
  origin: string;
};

/** How a page gets into a room: an address and the token that opens it. */
export type Pass = { livekitUrl: string; livekitToken: string };

/** Carries the sound and pictures of calls. Who is in a call is the rosters' business, not its own. */
export type MediaRooms = {
  admit(speaker: Speaker): Pass;
  /** From now on somebody may do this and nothing else. */
  regrant(callId: string, userId: string, grants: readonly CallGrant[]): void;
  remove(callId: string, userId: string): void;
  /** Whether somebody is in the room right now; undefined where only their connection tells. */
  isPresent(callId: string, userId: string): boolean | undefined;
};

/** Calls without sound and pictures: people see who is there, and write to each other. */
export const silentRooms: MediaRooms = {
  admit: () => ({ livekitUrl: "", livekitToken: "" }),
  regrant() {},
  remove() {},
  isPresent: () => undefined,
};
