import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";

export type ContentPolicy = {
  readonly forbidden: readonly ContentKind[];
  readonly forbidForwardsOut: boolean;
};

/** Texts can't be forbidden. */
export const CONTENT_KIND_SWITCHES = [
  { id: "voice", kind: ContentKind.VOICE },
  { id: "videoNote", kind: ContentKind.VIDEO_NOTE },
  { id: "photo", kind: ContentKind.PHOTO },
  { id: "video", kind: ContentKind.VIDEO },
  { id: "file", kind: ContentKind.FILE },
  { id: "music", kind: ContentKind.MUSIC },
  { id: "link", kind: ContentKind.LINK },
  { id: "poll", kind: ContentKind.POLL },
  { id: "todo", kind: ContentKind.TODO },
] as const;

export type PolicyChange = (policy: ContentPolicy) => ContentPolicy;

export const allowKind =
  (kind: ContentKind, isAllowed: boolean): PolicyChange =>
  ({ forbidden, ...policy }) => {
    const others = forbidden.filter((other) => other !== kind);
    return { ...policy, forbidden: isAllowed ? others : [...others, kind] };
  };

export const allowForwards =
  (isAllowed: boolean): PolicyChange =>
  (policy) => ({ ...policy, forbidForwardsOut: !isAllowed });

/**
 * Sends policies, which are always sent whole, one after the other. A change is worked out from the
 * last policy sent, as long as the service hasn't confirmed it: else it would undo that one.
 */
export class PolicySender {
  #unconfirmed: ContentPolicy | null = null;
  #last: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly stored: () => ContentPolicy,
    private readonly send: (policy: ContentPolicy) => Promise<void>,
  ) {}

  change(change: PolicyChange): Promise<void> {
    const sending = this.#last.then(async () => {
      const policy = change(this.#unconfirmed ?? this.stored());
      this.#unconfirmed = policy;
      try {
        await this.send(policy);
      } catch (error) {
        this.#unconfirmed = null;
        throw error;
      }
    });
    this.#last = sending.catch(() => {});
    return sending;
  }

  /** The stored policy has changed: from now on it counts. */
  readonly confirm = (): void => {
    this.#unconfirmed = null;
  };
}
