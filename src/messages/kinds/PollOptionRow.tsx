/*
 * Draws one option of a poll, either as a result with its share and bar or as a button that
 * chooses it. `showsResults` alone decides between the two, and the other props go on to whichever
 * is drawn. Neither keeps state: the tick comes in as a prop and a click goes out through
 * `onClick`.
 */
import { cn } from "@/ui/cn";
import { focusRing } from "@/ui/controls/styles";
import { ChoiceMark } from "./ChoiceMark";
import type { OptionFigures } from "./poll-figures";

/** An option that nobody chose still has something to see. */
const leastFill = 0.03;

type Props = OptionFigures & {
  showsResults: boolean;
  /** Ticked, and not voted for yet. */
  isSelected: boolean;
  /**
   * When several may be ticked the mark is square and the button reports a pressed state; a single
   * choice has neither.
   */
  isMultiple: boolean;
  disabled: boolean;
  onClick: () => void;
};

export function PollOptionRow({ showsResults, ...props }: Props) {
  return showsResults ? <Result {...props} /> : <Choice {...props} />;
}

/**
 * A `fillRatio` of 0 still gives a bar 3% wide and 0.5 gives one of 50%, while the number beside
 * it stays `percent` as it came.
 */
function Result({ optionId, text, isChosen, percent, fillRatio }: OptionFigures) {
  return (
    <div
      data-poll-option={optionId}
      data-poll-text={text}
      data-poll-chosen={isChosen ? "1" : undefined}
      className="grid grid-cols-[18px_1fr_auto] items-center gap-x-2 gap-y-0.75 py-1.25"
    >
      <ChoiceMark isBare isOn={isChosen} />
      <span className="wrap-anywhere">{text}</span>
      <b className="font-semibold text-xs tabular-nums">{percent}%</b>
      <span className="col-span-2 col-start-2 h-1 overflow-hidden rounded-full bg-foreground/8">
        <span
          style={{ width: `${Math.max(leastFill, fillRatio) * 100}%` }}
          className="block h-full rounded-full bg-primary-text transition-[width] duration-300"
        />
      </span>
    </div>
  );
}

function Choice({
  optionId,
  text,
  isSelected,
  isMultiple,
  ...button
}: Omit<Props, "showsResults">) {
  // The rest also holds figures such as `percent`, which don't belong on a DOM button, so just
  // these two are taken out.
  const { disabled, onClick } = button;
  return (
    <button
      type="button"
      aria-pressed={isMultiple ? isSelected : undefined}
      data-poll-option={optionId}
      data-poll-text={text}
      disabled={disabled}
      onClick={onClick}
      className={cn(
        "touchable relative flex items-center gap-2 rounded-sm py-1.75 text-left",
        focusRing,
      )}
    >
      <ChoiceMark isSquare={isMultiple} isOn={isSelected} />
      <span className="wrap-anywhere min-w-0">{text}</span>
    </button>
  );
}
