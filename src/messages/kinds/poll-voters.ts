import { ulmera } from "@/client/current-client";
import { perClient } from "@/derived/per-client";
import { TableStore } from "@/lib/store/table-store";
import { uuidToString } from "@/schema/ids";

export type PollVotersEntry = {
  /** By option: the ids of those who chose it. */
  readonly byOption: ReadonlyMap<number, readonly string[]>;
  readonly loading: boolean;
};

/** By timeline and message, as `pollKey` joins them. */
export const pollVotersStore = perClient(() => new TableStore<PollVotersEntry>());

/** The last request for each poll: an older one that ends later is out of date. */
const lastRequests = perClient(() => new Map<string, object>());

export const pollKey = (timelineId: string, msgId: bigint): string => `${timelineId}:${msgId}`;

/** Asks who chose what. An option whose people can't be had counts as nobody's. */
export async function loadPollVoters(
  timelineId: string,
  msgId: bigint,
  optionIds: readonly number[],
): Promise<void> {
  const client = ulmera();
  const [voters, requests] = [pollVotersStore(client), lastRequests(client)];
  const key = pollKey(timelineId, msgId);
  const request = {};
  requests.set(key, request);
  voters.setKey(key, { byOption: voters.get(key)?.byOption ?? new Map(), loading: true });
  const namesOf = async (optionId: number) => {
    const { votes } = await client.timeline.listPollVoters(timelineId, msgId, optionId);
    return votes.flatMap(({ userId }) => uuidToString(userId) ?? []);
  };
  const byOption = await Promise.all(
    optionIds.map(async (optionId) => {
      const userIds = await namesOf(optionId).catch(() => []);
      return [optionId, userIds] as const;
    }),
  );
  if (requests.get(key) !== request) return;
  voters.setKey(key, { byOption: new Map(byOption), loading: false });
}
