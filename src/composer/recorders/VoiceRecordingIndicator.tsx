/*
 * Shows how long a voice recording has run, beside a button that cancels it; it keeps no timer or
 * state, so the clock moves only when the parent passes a new duration.
 */
import { useTranslate } from "@/i18n/i18n";
import { formatRecordingClock } from "@/text/clocks";
import { Button } from "@/ui/controls/Button";
import { RecordingDot } from "./RecordingDot";

type Props = { durationMs: number; onCancel: () => void };

/** Stands in the place of the input while a voice message is recorded. */
export function VoiceRecordingIndicator({ durationMs, onCancel }: Props) {
  const translate = useTranslate();
  return (
    <div className="flex min-h-10 min-w-0 flex-1 items-center gap-3 pl-3.5">
      <RecordingDot />
      <span role="timer" className="flex-1 font-semibold text-sm tabular-nums">
        {formatRecordingClock(durationMs)}
      </span>
      <Button variant="link" className="mr-4" onClick={onCancel}>
        {translate("common.actions.cancel")}
      </Button>
    </div>
  );
}
