import { uuidToString } from "@/schema/ids";
import {
  dmRelations,
  profilePeekUserId,
  setDmRelation,
  type UlmeraClient,
} from "../current-client";

/** Finds out what the user may do with the person whose profile card is open. */
export function startDmRelationResolver({ stores, users }: UlmeraClient): () => void {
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

  const stops = [
    profilePeekUserId.subscribe(resolve),
    dmRelations.listen(resolve),
    // What is being answered was asked before the block came or went.
    stores.blocks.listen((userId) => {
      if (userId === undefined) questions.clear();
      else questions.delete(userId);
      resolve();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
    questions.clear();
  };
}
