import type { SyncHooks } from "../../sync/sync-hooks";

/** What happens outside of the world when an event is applied. */
export type ApplierHooks = Pick<
  SyncHooks,
  "onAuthLost" | "onMembershipGranted" | "onMessageApplied" | "onWordsReturned"
> & {
  /** The user is no longer in this chat; called while the world still knows the chat. */
  onChatLost?(chatId: string): void;
};

type Kind = { readonly case?: string | undefined; readonly value?: unknown };

/** One function per kind of event of a stream: it gets the event's fields and where to write. */
export type Effects<Event extends { kind: Kind }, Scope> = {
  readonly [Case in NonNullable<Event["kind"]["case"]>]: (
    fields: Extract<Event["kind"], { case: Case }>["value"],
    scope: Scope,
  ) => void;
};

/** Kinds that a newer service may send and this client doesn't know change nothing. */
export function runEffect<Event extends { kind: Kind }, Scope>(
  effects: Effects<Event, Scope>,
  { kind }: Event,
  scope: Scope,
): void {
  const effect = effects[kind.case as keyof typeof effects];
  effect?.(kind.value as never, scope);
}
