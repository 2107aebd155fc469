import type { SyncService } from "@proto/ulmera/v1/events/service_pb";
import { ValueStore } from "@/lib/store/value-store";
import type { OperationTelemetry } from "@/telemetry/operations";
import { SyncPhase } from "@/wire/phases";
import type { ServiceClient } from "@/wire/rpc-clients";
import type { World } from "../world/world";
import type { CursorStore } from "./cursor-stores";
import type { SyncHooks } from "./sync-hooks";

export type SyncEngineOptions = {
  world: World;
  sync: ServiceClient<typeof SyncService>;
  storage?: CursorStore;
  hooks?: SyncHooks;
  /** A guest follows one timeline and has no state of his own. */
  guest?: { selfId: string; timelineId: string };
  telemetry?: OperationTelemetry;
};

const unfinished = (): never => {
  throw new Error("The engine is being built.");
};

/** Keeps the world in step with the service. Only the signatures stand yet. */
export class SyncEngine {
  readonly phase = new ValueStore<SyncPhase>(SyncPhase.Idle);

  constructor(readonly options: SyncEngineOptions) {}

  /** Resolves once the first state is in the world, or is put off because the line is down. */
  async start(): Promise<void> {
    unfinished();
  }

  async stop(): Promise<void> {
    unfinished();
  }

  /** Stops and forgets everything: for signing out. */
  async resetAll(): Promise<void> {
    unfinished();
  }

  /** Opens a fresh stream at once. */
  nudge(): void {
    unfinished();
  }

  /** A refused session may have been renewed. */
  resumeAuth(): void {
    unfinished();
  }

  /** Fetches what is missing of a chat and follows it and its timeline. */
  async openChat(_chatId: string): Promise<void> {
    unfinished();
  }

  /** Fetches the timeline's state if it is missing, and follows it. */
  async openTimeline(_timelineId: string): Promise<void> {
    unfinished();
  }

  /** Stops following a chat that the user only looked at. */
  closeChat(_chatId: string): void {
    unfinished();
  }

  /** The user is no longer in this chat: forgets it and stops following it. */
  dropChat(_chatId: string): void {
    unfinished();
  }

  /** The chat is on screen, once more than before. */
  showChat(_chatId: string): void {
    unfinished();
  }

  hideChat(_chatId: string): void {
    unfinished();
  }

  /** Whose presence a screen needs; an empty list ends it. */
  setPresenceInterest(_source: string, _userIds: readonly string[]): void {
    unfinished();
  }
}
