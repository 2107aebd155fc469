import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { OneByOne } from "@/lib/one-by-one";
import { isSameList } from "@/lib/same";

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

const isSame = (one: ContentPolicy, other: ContentPolicy): boolean =>
  one.forbidForwardsOut === other.forbidForwardsOut &&
  isSameList(one.forbidden.toSorted(), other.forbidden.toSorted());

/**
 * Sends policies, which are always sent whole, one after the other. The stored one lags behind, so a
 * change is worked out from the last policy sent until that is the stored one: else it would undo it.
 */
export class PolicySender {
  /** What was sent and isn't stored yet, the oldest first. */
  #unconfirmed: readonly ContentPolicy[] = [];
  readonly #sends = new OneByOne();

  constructor(
    private readonly stored: () => ContentPolicy,
    private readonly send: (policy: ContentPolicy) => Promise<void>,
  ) {}

  change(change: PolicyChange): Promise<void> {
    return this.#sends.run(async () => {
      const policy = change(this.#unconfirmed.at(-1) ?? this.stored());
      this.#unconfirmed = [...this.#unconfirmed, policy];
      try {
        await this.send(policy);
      } catch (error) {
        this.#unconfirmed = this.#unconfirmed.filter((sent) => sent !== policy);
        throw error;
      }
    });
  }

  /** To be called whenever the stored policy has changed: it may be an earlier one than the last sent. */
  readonly confirm = (): void => {
    const stored = this.stored();
    const place = this.#unconfirmed.findLastIndex((sent) => isSame(sent, stored));
    this.#unconfirmed = this.#unconfirmed.slice(place + 1);
  };
}
