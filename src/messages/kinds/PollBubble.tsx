/*
 * Shows a poll with its options and lets the user vote, take the vote back, close the poll or see
 * who voted. OpenPoll holds what is ticked but not yet sent, and whether the list of voters is
 * open. useVoting sends votes and combines the poll, the stored votes of the user and a vote on
 * its way into the figures that are drawn. A press therefore goes through choose to the service,
 * and its result comes back as new figures.
 */
import type { Poll } from "@proto/ulmera/v1/domain/timeline_pb";
import { Lock } from "lucide-react";
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { isSameList } from "@/lib/same";
import { useDerived } from "@/lib/store/hooks";
import type { MessageContentProps } from "@/shell/slots/message-bubble";
import { useOpenedOnce } from "@/ui/overlays/use-opened-once";
import { BubbleAction } from "./BubbleAction";
import { PollOptionRow } from "./PollOptionRow";
import { PollVotersDialog } from "./PollVotersDialog";
import { pollFigures } from "./poll-figures";
import { loadPollVoters } from "./poll-voters";

/** A poll in a message: voting, and what came of it. */
export function PollBubble({ row, target }: MessageContentProps) {
  const { poll, msgId, isOwn } = row;
  // A row without a poll draws nothing. The hooks live in OpenPoll, so they only run when there is
  // a poll.
  return poll && <OpenPoll {...{ poll, msgId, isOwn }} timelineId={target.timelineId} />;
}

type Props = { poll: Poll; timelineId: string; msgId: bigint; isOwn: boolean };

function OpenPoll({ poll, timelineId, msgId, isOwn }: Props) {
  const translate = useTranslate();
  const { isClosed, multipleChoice, publicVoters } = poll;
  const { figures, isBusy, vote, retract } = useVoting(poll, timelineId, msgId);
  const { options, total, hasVoted, showsResults } = figures;
  // Used for multiple choice only: ticks gather here until the vote button sends them together.
  const [selection, setSelection] = useState<ReadonlySet<number>>(new Set());
  const [isListOpen, setListOpen] = useState(false);
  // The dialog is first mounted when the list is opened, and open alone then decides whether it
  // shows.
  const wasListOpen = useOpenedOnce(isListOpen);

  const choose = async (optionIds: readonly number[]) => {
    // The ticks are cleared only after the service took the vote. After a failure they stay, so
    // the user can send them again.
    if (await vote(optionIds)) setSelection(new Set());
  };
  const press = (optionId: number) => {
    // With a single choice the press is the vote. With several, it only changes the ticks.
    if (!multipleChoice) void choose([optionId]);
    else setSelection((last) => withToggled(last, optionId));
  };
  const showVoters = () => {
    // Loading is started without waiting for it, so the dialog opens at once.
    void loadPollVoters(
      timelineId,
      msgId,
      options.map(({ optionId }) => optionId),
    );
    setListOpen(true);
  };
  // Closed comes first, so a closed poll no longer says whether its voters are public.
  const kind = isClosed ? "closed" : publicVoters ? "poll" : "anonymousPoll";
  return (
    // Nobody votes before it is there.
    <div inert={msgId === 0n} className="flex w-84 max-w-full flex-col pt-0.5">
      <b className="wrap-anywhere font-semibold">{poll.question?.text}</b>
      <span className="mt-px mb-1.5 flex items-center gap-1 text-xs opacity-(--meta-opacity)">
        {isClosed && <Lock aria-hidden="true" className="size-3 stroke-2" />}
        {translate(`ulmera.middle.poll.message.${kind}`)}
      </span>
      {options.map((option) => (
        <PollOptionRow
          key={option.optionId}
          {...option}
          showsResults={showsResults}
          isSelected={selection.has(option.optionId)}
          isMultiple={multipleChoice}
          disabled={isBusy}
          onClick={() => press(option.optionId)}
        />
      ))}
      <div className="mt-1.5 flex flex-wrap items-center gap-x-3 gap-y-1 whitespace-nowrap text-xs">
        <span className="opacity-(--meta-opacity)">
          {translate("ulmera.middle.poll.message.votes", { count: total })}
        </span>
        <span className="ml-auto flex flex-wrap justify-end gap-x-3.5 gap-y-2">
          {hasVoted && !isClosed && (
            <BubbleAction disabled={isBusy} onClick={retract}>
              {translate("ulmera.middle.poll.message.retractVote")}
            </BubbleAction>
          )}
          {multipleChoice && !showsResults && (
            <BubbleAction
              disabled={isBusy || selection.size === 0}
              onClick={() => void choose([...selection])}
            >
              {translate("ulmera.middle.poll.message.vote")}
            </BubbleAction>
          )}
          {publicVoters && total > 0 && showsResults && (
            <BubbleAction onClick={showVoters}>
              {translate("ulmera.middle.poll.message.showAnswers")}
            </BubbleAction>
          )}
          {isOwn && !isClosed && (
            <BubbleAction isDestructive onClick={() => closePoll(timelineId, msgId)}>
              {translate("ulmera.middle.poll.message.finish")}
            </BubbleAction>
          )}
        </span>
      </div>
      {wasListOpen && (
        <PollVotersDialog
          {...{ timelineId, msgId, options }}
          open={isListOpen}
          onOpenChange={setListOpen}
        />
      )}
    </div>
  );
}

/**
 * Returns a new set, because React would skip the update if the same one came back. Deleting tells
 * whether the option was there: {1, 3} with 3 becomes {1}, and {1} with 3 becomes {1, 3}.
 */
function withToggled(selection: ReadonlySet<number>, optionId: number): ReadonlySet<number> {
  const changed = new Set(selection);
  if (!changed.delete(optionId)) changed.add(optionId);
  return changed;
}

/** One that fails stays open, as everybody sees. */
const closePoll = (timelineId: string, msgId: bigint) =>
  void ulmera()
    .timeline.closePoll(timelineId, msgId)
    .catch(() => {});

/** The figures, with a vote that is on its way. One that fails leaves no trace in them. */
function useVoting(poll: Poll, timelineId: string, msgId: bigint) {
  const { stores, timeline } = ulmera();
  const [pending, setPending] = useState<readonly number[] | null>(null);
  const [isBusy, setBusy] = useState(false);
  // The user's votes for the whole timeline are kept together, so they are narrowed to this
  // message. Without a loaded window the list is empty. The spread and filter make a new array
  // each time, so isSameList compares the contents instead.
  const chosen = useDerived(
    () =>
      [...(stores.windows.get(timelineId)?.myPollVotes.values() ?? [])]
        .filter((vote) => vote.msgId === msgId)
        .map(({ optionId }) => optionId),
    [stores, timelineId, msgId],
    isSameList,
  );
  /** Whether the service has it. */
  const send = async (optionIds: readonly number[]): Promise<boolean> => {
    // One vote at a time: a second one during the first counts as not sent, as does one on a
    // closed poll.
    if (isBusy || poll.isClosed) return false;
    setBusy(true);
    // Taking a vote back sends an empty list and sets nothing pending, so the figures keep the old
    // vote until the stored votes change.
    if (optionIds.length > 0) setPending(optionIds);
    // Both outcomes become a boolean, so a refusal doesn't throw and the lines below still end the
    // busy state and drop the pending vote.
    const isSent = await timeline.votePoll(timelineId, msgId, optionIds).then(
      () => true,
      () => false,
    );
    setBusy(false);
    setPending(null);
    return isSent;
  };
  return {
    figures: pollFigures(poll, new Set(chosen), pending),
    isBusy,
    vote: send,
    // An empty list of options stands for no vote.
    retract: () => void send([]),
  };
}
