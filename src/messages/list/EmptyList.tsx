/*
 * Draws what stands in a list without rows, and the button that asks for older messages. A refusal
 * takes the place of the usual text, and a list that may still get something shows a spinner
 * instead of saying that it is empty. The button also serves by itself above loaded rows.
 */
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { Spinner } from "@/ui/controls/Spinner";

type LoadOlderProps = { isLoading: boolean; isSearching: boolean; onClick: () => void };

/** The way on when the top of the list didn't ask by itself. */
export function LoadOlderButton({ isLoading, isSearching, onClick }: LoadOlderProps) {
  const translate = useTranslate();
  return (
    <Button
      variant="ghost"
      size="xs"
      disabled={isSearching}
      loading={isLoading}
      onClick={onClick}
      className="mt-3 self-center text-muted-foreground [overflow-anchor:none]"
    >
      {translate(`ulmera.middle.list.${isSearching ? "searching" : "loadOlder"}`)}
    </Button>
  );
}

type Props = { isLoading: boolean; refusal?: string; loadOlder: LoadOlderProps | null };

export function EmptyList({ isLoading, refusal, loadOlder }: Props) {
  const translate = useTranslate();
  // Older ones come by themselves. Until then nobody knows whether there is nothing.
  const isWaiting = isLoading || (loadOlder !== null && !loadOlder.isSearching && !refusal);
  // Without a refusal, a loadOlder that isn't searching makes isWaiting true. So the button
  // appears here only during a search, disabled and with the label for it.
  return (
    <div className="m-auto flex flex-col items-center gap-2 p-6 text-muted-foreground">
      {loadOlder && !isWaiting && !refusal && <LoadOlderButton {...loadOlder} />}
      {isWaiting && <Spinner />}
      <p role="status">
        {refusal ?? translate(`ulmera.middle.list.${isWaiting ? "loadingMessages" : "noMessages"}`)}
      </p>
    </div>
  );
}
