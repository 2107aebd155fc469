import type { User } from "@proto/ulmera/v1/domain/user_pb";
import type { Presence } from "@proto/ulmera/v1/events/ephemeral_pb";
import { createContext, useContext } from "react";
import { TableStore } from "@/lib/store/table-store";

export type MediaUrlOptions = {
  /** The variant of the file; "preview" by default. */
  kind?: "preview" | "thumb_m" | "original";
  bucket?: "avatar" | "media";
  /** Take the original when the variant can't be had; true by default. */
  originalFallback?: boolean;
};

/** What pictures and names of people need of the signed-in client. */
export type PeerWorld = {
  selfId: string | null;
  users: TableStore<User>;
  presence: TableStore<Presence>;
  /** A hook, so one and the same for the page's life. Undefined while loading, null for none. */
  useMediaUrl: (fileId: string | null, options?: MediaUrlOptions) => string | null | undefined;
  openProfile: (userId: string) => void;
};

/** Without a client there are no pictures and no dots: initials stand for everybody. */
const PeerWorldContext = createContext<PeerWorld>({
  selfId: null,
  users: new TableStore(),
  presence: new TableStore(),
  useMediaUrl: () => null,
  openProfile: () => {},
});

/** Stands once around the page. */
export const PeerWorldProvider = PeerWorldContext;
export const usePeerWorld = (): PeerWorld => useContext(PeerWorldContext);

/** The address of a stored picture. */
export const useMediaUrl: PeerWorld["useMediaUrl"] = (fileId, options) =>
  usePeerWorld().useMediaUrl(fileId, options);
