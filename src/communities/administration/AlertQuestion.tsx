/*
 * Shows a confirmation dialog for the question that its parent holds: it is open while that isn't
 * null, and a change to closed is passed on through `onClose`, so the parent has to clear the
 * question.
 */
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "@/ui/overlays/AlertDialog";
import { useStillShown } from "@/ui/overlays/use-still-shown";

type Question = {
  readonly title: string;
  readonly description: string;
  readonly cancel: string;
  readonly confirm: string;
  readonly onConfirm: () => void;
};

/** Asks before something that can't be undone; null closes it. */
export function AlertQuestion({
  question,
  onClose,
}: {
  question: Question | null;
  onClose: () => void;
}) {
  // The texts come from `shown`, but the click goes to `question`: once that is null, confirming
  // does nothing, even if the button is still drawn.
  const shown = useStillShown(question);
  return (
    <AlertDialog open={question !== null} onOpenChange={(open) => open || onClose()}>
      {shown && (
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>{shown.title}</AlertDialogTitle>
            <AlertDialogDescription>{shown.description}</AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>{shown.cancel}</AlertDialogCancel>
            <AlertDialogAction variant="destructive" onClick={() => question?.onConfirm()}>
              {shown.confirm}
            </AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      )}
    </AlertDialog>
  );
}
