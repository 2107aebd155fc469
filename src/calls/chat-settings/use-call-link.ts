import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import { useRef, useState } from "react";
import { ulmera } from "@/client/current-client";
import { pageLog } from "@/telemetry/page-log";
import { callLink } from "@/text/share-links";

/** What guests who come by the link may do beside speaking and showing themselves. */
export type GuestRights = {
  readonly sounds: boolean;
  readonly reactions: boolean;
  readonly hand: boolean;
};

const grantsOf = ({ sounds, reactions, hand }: GuestRights): CallGrant[] => [
  ...(sounds ? [CallGrant.USE_SOUNDS] : []),
  ...(reactions ? [CallGrant.SEND_REACTIONS] : []),
  ...(hand ? [CallGrant.RAISE_HAND] : []),
];

async function createLink(chatId: string, rights: GuestRights): Promise<string | null> {
  try {
    const options = { extraGuestGrants: grantsOf(rights) };
    const { kind } = await ulmera().invites.createCallLink(chatId, options);
    return kind.case === "callLink" && kind.value.secret ? callLink(kind.value.secret) : null;
  } catch (error) {
    pageLog("web", "error", "[ShareCall] create link failed", { error: String(error) });
    return null;
  }
}

type LinkState = "none" | "creating" | "failed" | { readonly link: string };

/** A link into the call that gives exactly the rights which are shown beside it. */
export function useCallLink(chatId: string) {
  const [rights, setRights] = useState<GuestRights>({ sounds: false, reactions: true, hand: true });
  const [state, setState] = useState<LinkState>("none");
  const requests = useRef(0);
  const create = async (wanted: GuestRights) => {
    const own = ++requests.current;
    setState("creating");
    const link = await createLink(chatId, wanted);
    // An older link would give rights that the switches deny by now.
    if (own === requests.current) setState(link === null ? "failed" : { link });
  };
  return {
    rights,
    state,
    createFirst: () => {
      if (state === "none") void create(rights);
    },
    change: (changed: Partial<GuestRights>) => {
      const wanted = { ...rights, ...changed };
      setRights(wanted);
      void create(wanted);
    },
  };
}
