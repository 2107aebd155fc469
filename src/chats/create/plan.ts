import type { User } from "@proto/ulmera/v1/domain/user_pb";
import { clientValue } from "@/client/client-value";
import { minuteMs } from "@/lib/durations";
import { timeNow } from "@/lib/store/minute-clock";
import { ValueStore } from "@/lib/store/value-store";
import { noteUnsavedWork } from "@/lib/unsaved-work";
import { type CreateKind, isCreatePeerOpenAtom } from "@/shell/navigation/navigation-state";
import type { NewChatDetails } from "./submit-new-chat";

/** What has been chosen for the chat that is being made. */
export type Plan = {
  readonly kind: CreateKind;
  readonly step: "people" | "details";
  readonly people: readonly User[];
  /** What the form holds, or held when it went away. */
  readonly details: NewChatDetails | null;
};

/** Whoever is led elsewhere in the middle of it, by a notification or a link, goes on with it later. */
const begunPlan = clientValue<Plan | null>(null);

/** So long a renewal of the page waits for somebody who was led elsewhere. */
const longestAwayMs = 30 * minuteMs;
const leftAtMs = new ValueStore(0);
isCreatePeerOpenAtom.listen(() => leftAtMs.set(Date.now()));

noteUnsavedWork(() => {
  const { people = [], details } = begunPlan.get() ?? {};
  if (people.length === 0 && !Object.values(details ?? {}).some(Boolean)) return false;
  return isCreatePeerOpenAtom.get() || timeNow() - leftAtMs.get() < longestAwayMs;
});

export const keepPlan = (plan: Plan): void => begunPlan.set(plan);

/** The chat is made, or the user has gone back to the start. */
export const endPlan = (): void => begunPlan.set(null);

export function planFor(kind: CreateKind): Plan {
  const begun = begunPlan.get();
  if (begun?.kind === kind) return begun;
  return { kind, step: "people", people: [], details: null };
}
