import type { ClientWork } from "@/client/tasks/client-work";
import { uuidToString } from "@/schema/ids";
import { dmRelations, setDmRelation } from "./dm-relations";
import { closeProfilePeek, profilePeekUserId } from "./profile-peek";

/**
 * Finds out what the user may do with the person whose profile card is open, and forgets what a
 * block changes. Relations are one user's own: they end with the client.
 */
export const startDmRelationResolver: ClientWork = ({ stores, users }) => {
  /** By person: the question whose answer still counts. */
  const questions = new Map<string, Promise<unknown>>();

  const ask = async (userId: string, handle: string) => {
    const question = users.resolveHandle(handle);
    questions.set(userId, question);
    // Without an answer the card says no more than it did; opened again, it asks again.
    const answer = await question.catch(() => null);
    if (questions.get(userId) !== question) return;
    questions.delete(userId);
    if (answer?.owner.case !== "user") return;
    setDmRelation(uuidToString(answer.owner.value.id), answer.relation);
  };
  const resolve = () => {
    const userId = profilePeekUserId.get();
    if (!userId || dmRelations.has(userId) || questions.has(userId)) return;
    const handle = stores.users.get(userId)?.handle;
    if (handle) void ask(userId, handle);
  };
  const forget = (userId?: string) => {
    // What is being answered was asked before the block came or went.
    if (userId === undefined) {
      questions.clear();
      dmRelations.clear();
    } else {
      questions.delete(userId);
      dmRelations.delKey(userId);
    }
    resolve();
  };

  const stops = [
    profilePeekUserId.subscribe(resolve),
    dmRelations.listen(resolve),
    stores.blocks.listen(forget),
  ];
  return () => {
    for (const stop of stops) stop();
    questions.clear();
    dmRelations.clear();
    closeProfilePeek();
  };
};
