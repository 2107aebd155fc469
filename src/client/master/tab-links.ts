import type { EphemeralEvent } from "@proto/ulmera/v1/events/ephemeral_pb";
import type { OperationTelemetry } from "@/telemetry/operations";
import { ActionBridge } from "../tabs/action-bridge";
import type { MirrorMessage } from "../tabs/mirror-messages";
import { TabCoordinator, type TabCoordinatorOptions } from "../tabs/tab-coordinator";

export type MultitabOptions = {
  /** Tabs with the same one belong together: it names the user. */
  namespace?: string;
  createChannel?(name: string): BroadcastChannel;
  coordinator?: Partial<TabCoordinatorOptions>;
};

/** What joins the tabs of one user. */
export class TabLinks {
  readonly coordinator: TabCoordinator;
  readonly bridge: ActionBridge;
  readonly mirror: BroadcastChannel;
  readonly #actions: BroadcastChannel;
  readonly #events: BroadcastChannel;

  constructor(options: MultitabOptions, telemetry: OperationTelemetry) {
    const { namespace = "ulmera", createChannel = (name) => new BroadcastChannel(name) } = options;
    this.coordinator = new TabCoordinator({
      lockName: `${namespace}:master`,
      channelName: `${namespace}:presence`,
      createChannel,
      ...options.coordinator,
    });
    this.mirror = createChannel(`${namespace}:mirror`);
    this.#actions = createChannel(`${namespace}:actions`);
    this.#events = createChannel(`${namespace}:ephemeral`);
    this.bridge = new ActionBridge(this.#actions, this.tabId, telemetry, () =>
      this.coordinator.isStillMaster(),
    );
  }

  get tabId(): string {
    return this.coordinator.tabId;
  }

  /** Calls back when another tab has become the master, or ceased to be it. */
  onMasterChange(listener: () => void): () => void {
    const hear = ({ data }: MessageEvent<MirrorMessage>) => {
      if (data.kind === "call") listener();
    };
    this.mirror.addEventListener("message", hear);
    return () => this.mirror.removeEventListener("message", hear);
  }

  /** Gives the other tabs a short-lived event, which the service sends to the master alone. */
  passOn(event: EphemeralEvent): void {
    this.#events.postMessage(event);
  }

  /** Calls back with what the master passes on. */
  onPassedOn(listener: (event: EphemeralEvent) => void): void {
    this.#events.addEventListener("message", ({ data }) => listener(data));
  }

  close(): void {
    this.bridge.stop();
    this.#events.close();
    this.mirror.close();
    this.#actions.close();
    // The next master begins when this one has ended.
    this.coordinator.dispose();
  }
}
