/*
 * Reads the rights of a call's participants and prepares changes to them. The plain functions look
 * at one roster entry; the hook joins the live roster, the user's id and the chat's permissions
 * into one answer. That answer also finds other participants by id.
 */
import { CallGrant, type CallParticipant } from "@proto/ulmera/v1/domain/call_pb";
import { ChatPermission } from "@proto/ulmera/v1/domain/chat_pb";
import { useMemo } from "react";
import { clientAtom } from "@/client/current-client";
import { useRow, useValue } from "@/lib/store/hooks";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { uuidToString } from "@/schema/ids";
import type { Maybe } from "@/text/records";
import { useChatPermissions } from "../chats/permissions";

/**
 * False without an entry.
 */
export const hasCallGrant = (entry: Maybe<CallParticipant>, grant: CallGrant): boolean =>
  entry?.grants.includes(grant) ?? false;

export const isCallModerator = (entry: Maybe<CallParticipant>): boolean =>
  hasCallGrant(entry, CallGrant.MANAGE_PARTICIPANTS);

/** What the service is to be told when one right is given or taken. */
export function withCallGrant(
  entry: Maybe<CallParticipant>,
  grant: CallGrant,
  isOn: boolean,
): CallGrant[] {
  // Switching a right off drops it here; switching it on keeps it in its place if it was already
  // held.
  const others = (entry?.grants ?? []).filter(
    (held) => held !== CallGrant.UNSPECIFIED && (isOn || held !== grant),
  );
  return isOn && grant !== CallGrant.UNSPECIFIED && !others.includes(grant)
    ? [...others, grant]
    : others;
}

/**
 * Made anew only when the roster, the call, the user or the chat's right changes.
 */
export type CallModeration = {
  /** The user may give and take others' rights, and remove them. */
  readonly canModerate: boolean;
  /** The user's own entry in the roster. */
  readonly me: CallParticipant | undefined;
  readonly participantOf: (userId: string) => CallParticipant | undefined;
};

/**
 * Empty stores for the time without a client: the hooks below must run on every render, and a
 * lasting object spares them a new subscription each time.
 */
const noRosters = new TableStore<readonly CallParticipant[]>();
const nobody = new ValueStore<string | null>(null);

/** Without a chat only the right that the call itself gives counts. */
export function useCallModeration(callId: Maybe<string>, chatId: Maybe<string>): CallModeration {
  const stores = useValue(clientAtom)?.stores;
  const roster = useRow(stores?.callParticipants ?? noRosters, callId);
  const selfId = useValue(stores?.selfId ?? nobody);
  const isChatModerator = useChatPermissions(chatId).can(ChatPermission.MODERATE_CALL);
  return useMemo(() => {
    // Keyed by the text form of the ids, which is also the form that participantOf and selfId use.
    const entries = new Map(roster?.map((entry) => [uuidToString(entry.userId), entry]));
    const me = selfId === null ? undefined : entries.get(selfId);
    return {
      canModerate: Boolean(callId) && (isCallModerator(me) || isChatModerator),
      me,
      participantOf: (userId) => entries.get(userId),
    };
  }, [roster, callId, selfId, isChatModerator]);
}
