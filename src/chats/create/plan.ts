import { fromBinary, toBinary } from "@bufbuild/protobuf";
import { base64Decode, base64Encode } from "@bufbuild/protobuf/wire";
import { type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { clientValue } from "@/client/client-value";
import { ulmera } from "@/client/current-client";
import type { CreateKind } from "@/shell/navigation/navigation-state";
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

export function keepPlan(plan: Plan): void {
  begunPlan.set(plan);
  store(plan);
}

/** The chat is made, or the user has gone back to the start. */
export function endPlan(): void {
  begunPlan.set(null);
  store(null);
}

export function planFor(kind: CreateKind): Plan {
  const begun = begunPlan.get() ?? readStored();
  if (begun?.kind === kind) return begun;
  return { kind, step: "people", people: [], details: null };
}

/** A reload keeps it, in its own tab. */
const storageKey = "ulmera:new-chat";

type StoredPlan = Omit<Plan, "people"> & { readonly userId: string; readonly people: string[] };

function store(plan: Plan | null): void {
  try {
    if (plan === null) {
      sessionStorage.removeItem(storageKey);
      return;
    }
    const people = plan.people.map((user) => base64Encode(toBinary(UserSchema, user)));
    const stored = { ...plan, people, userId: ulmera().stores.selfId.get() };
    sessionStorage.setItem(storageKey, JSON.stringify(stored));
  } catch {
    // Without storage a reload begins anew.
  }
}

function readStored(): Plan | null {
  try {
    const stored: StoredPlan | null = JSON.parse(sessionStorage.getItem(storageKey) ?? "null");
    // Somebody else may have signed in since.
    if (!stored || stored.userId !== ulmera().stores.selfId.get()) return null;
    const { kind, step, details } = stored;
    const people = stored.people.map((user) => fromBinary(UserSchema, base64Decode(user)));
    return { kind, step, people, details };
  } catch {
    return null; // An older version wrote it.
  }
}
