import { useState } from "react";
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
  // It is still read while the dialog fades.
  const [last, setLast] = useState(question);
  if (question && question.description !== last?.description) setLast(question);
  const shown = question ?? last;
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
