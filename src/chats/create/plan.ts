import { fromBinary, toBinary } from "@bufbuild/protobuf";
import { base64Decode, base64Encode } from "@bufbuild/protobuf/wire";
import { type User, UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { ulmera } from "@/client/current-client";
import type { CreateKind } from "@/shell/navigation/navigation-state";
import { formattedText } from "@/text/formatted-text";
import type { NewChatDetails } from "./submit-new-chat";

/** What has been chosen for the chat that is being made. */
export type Plan = {
  readonly kind: CreateKind;
  readonly step: "people" | "details";
  readonly people: readonly User[];
  /** What the form holds, or held when it went away. */
  readonly details: NewChatDetails | null;
};

/**
 * Whoever is led elsewhere in the middle of it, by a notification or a link, goes on with it later. It
 * lies beside the other texts that aren't sent yet: there a reload keeps it, and nobody else reads it.
 */
const place = "new-chat";

type StoredPlan = Omit<Plan, "people"> & { readonly people: readonly string[] };

export function keepPlan(plan: Plan): void {
  const people = plan.people.map((user) => base64Encode(toBinary(UserSchema, user)));
  const stored: StoredPlan = { ...plan, people };
  ulmera().writtenTexts.set(place, formattedText(JSON.stringify(stored)));
}

/** The chat is made, or the user has gone back to the start. */
export const endPlan = (): void => ulmera().writtenTexts.forget(place);

export function planFor(kind: CreateKind): Plan {
  const begun = begunPlan();
  if (begun?.kind === kind) return begun;
  return { kind, step: "people", people: [], details: null };
}

function begunPlan(): Plan | null {
  try {
    const stored: StoredPlan | null = JSON.parse(ulmera().writtenTexts.get(place)?.text ?? "null");
    if (!stored) return null;
    const people = stored.people.map((user) => fromBinary(UserSchema, base64Decode(user)));
    return { ...stored, people };
  } catch {
    return null; // An older version wrote it.
  }
}
