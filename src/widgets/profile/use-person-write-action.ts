/*
 * Derives from the client's stores how the user stands to another person, and offers the step that
 * opens or requests a direct chat. The state follows blocks, invites and known relations.
 */
import type { UserRelation } from "@proto/ulmera/v1/domain/user_pb";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import {
  type DmRelationState,
  dmRelationState,
  dmRelations,
  hasDmRequest,
} from "@/derived/people/dm-relations";
import { closeProfilePeek } from "@/derived/people/profile-peek";
import { useDerived } from "@/lib/store/hooks";
import { requestDirectChat } from "@/shell/links/open-user";
import { setSettingsOpen } from "@/shell/navigation/navigation-state";

/** Whether the user may write to somebody, and what opens their chat or asks for it. */
export function usePersonWriteAction(
  userId: string | undefined,
  title: string,
  relation?: UserRelation,
): { busy: boolean; state: DmRelationState; write: () => Promise<void> } {
  const { stores } = ulmera();
  const [busy, setBusy] = useState(false);
  const state = useDerived(() => {
    // Without an id the lookups run with an empty string, and write does nothing.
    const id = userId ?? "";
    const selfId = stores.selfId.get();
    // A relation that is passed in goes before the stored one.
    return dmRelationState({
      relation: relation ?? dmRelations.get(id),
      blocked: stores.blocks.has(id),
      requested: selfId !== null && hasDmRequest(stores.invites.values(), selfId, id),
    });
  }, [userId, relation, stores]);
  const write = async () => {
    if (!userId || busy) return;
    setBusy(true);
    // Peek and settings close only after navigation; with another result the user stays where they
    // are.
    if ((await requestDirectChat(userId, title)) === "navigated") {
      closeProfilePeek();
      setSettingsOpen(false);
    }
    setBusy(false);
  };
  return { busy, state, write };
}
