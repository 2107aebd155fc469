import type { Poll } from "@proto/ulmera/v1/domain/timeline_pb";

export type OptionFigures = {
  readonly optionId: number;
  readonly text: string;
  readonly isChosen: boolean;
  /** Each is rounded by itself: they needn't add up to 100. */
  readonly percent: number;
  /** Beside the option that most people chose, from 0 to 1. */
  readonly fillRatio: number;
};

export type PollFigures = {
  readonly options: readonly OptionFigures[];
  /** People, not votes. */
  readonly total: number;
  readonly hasVoted: boolean;
  /** Only who has voted sees how others did, or everybody once the poll is closed. */
  readonly showsResults: boolean;
};

/** `pending`: what the user has just chosen counts before the service has heard of it. */
export function pollFigures(
  { options, votersTotal, isClosed }: Poll,
  chosen: ReadonlySet<number>,
  pending: readonly number[] | null,
): PollFigures {
  const shown = pending ? new Set(pending) : chosen;
  const counts = options.map(({ optionId, votersCount }) => {
    const isNew = shown.has(optionId) && !chosen.has(optionId);
    return votersCount + Number(isNew);
  });
  const isNewVoter = chosen.size === 0 && shown.size > 0;
  const total = votersTotal + Number(isNewVoter);
  const most = Math.max(1, ...counts);
  const hasVoted = shown.size > 0;
  return {
    options: options.map(({ optionId, text }, index) => {
      const count = counts[index] ?? 0;
      return {
        optionId,
        text: text?.text ?? "",
        isChosen: shown.has(optionId),
        percent: total > 0 ? Math.round((count / total) * 100) : 0,
        fillRatio: count / most,
      };
    }),
    total,
    hasVoted,
    showsResults: hasVoted || isClosed,
  };
}
