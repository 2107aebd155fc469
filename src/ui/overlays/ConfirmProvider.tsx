/*
 * Lets components below the provider ask a yes/no question and await the answer, all through one
 * shared dialog. Asking puts the question into state and the promise's resolver into a ref; both
 * buttons and any dismissal end in `answer`, which settles the promise and closes the dialog. A
 * new question first answers the pending one with no, so no caller is left waiting.
 */
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { Button } from "@/ui/controls/Button";
import { DialogDescription, DialogHeader, DialogTitle } from "./DialogParts";
import { useDialogState } from "./dialog-context";
import { OverlayLevelContext, overlayLevels } from "./overlay-level";
import { QuestionFooter } from "./QuestionFooter";
import { ResponsiveDialog, ResponsiveDialogContent } from "./ResponsiveDialog";

export type ConfirmDialogRequest = {
  title: string;
  description?: string;
  /** "Confirm" without one. */
  confirmLabel?: string;
  /** "Cancel" without one. */
  cancelLabel?: string;
  /** Draws the confirm button as destructive; true without it. */
  destructive?: boolean;
};

type Ask = (request: ConfirmDialogRequest, callerLevel: number) => Promise<boolean>;

/**
 * Null marks a missing provider, which `useConfirm` turns into an error.
 */
const ConfirmContext = createContext<Ask | null>(null);

/** Asks a yes/no question; resolves to true only when the user confirms. */
export function useConfirm(): (request: ConfirmDialogRequest) => Promise<boolean> {
  const ask = useContext(ConfirmContext);
  const level = useContext(OverlayLevelContext);
  if (!ask) throw new Error("useConfirm must be used within ConfirmProvider");
  // Keeps its identity while `ask` and the level stay the same, so it can stand among the
  // dependencies of an effect.
  return useCallback((request) => ask(request, level), [ask, level]);
}

/** Shows the questions of `useConfirm`, one at a time. */
export function ConfirmProvider({ children }: { children: ReactNode }) {
  const [question, setQuestion] = useState<ConfirmDialogRequest & { level: number }>();
  const [isOpen, setIsOpen] = useState(false);
  // A ref, since nothing drawn depends on it and `answer` must see the newest one at once.
  const resolver = useRef<(answer: boolean) => void>(undefined);

  const answer = useCallback((isConfirmed: boolean) => {
    resolver.current?.(isConfirmed);
    // Each promise is answered once: a later call, such as a dismissal after a button, finds
    // nothing to resolve.
    resolver.current = undefined;
    // The question itself stays: it is read while the dialog fades.
    setIsOpen(false);
  }, []);

  const ask = useCallback<Ask>(
    (request, callerLevel) => {
      // Must come before the new resolver is stored, or it would answer the new question. React
      // batches the closing with the opening below, so an open dialog just changes its text.
      answer(false);
      // A caller below the level of sheets is raised to it; one from a higher overlay keeps its
      // own level, so the question isn't placed beneath what asked it.
      setQuestion({ ...request, level: Math.max(overlayLevels.sheet, callerLevel) });
      setIsOpen(true);
      // The executor runs at once: the resolver is in place before `ask` returns.
      return new Promise((resolve) => {
        resolver.current = resolve;
      });
    },
    [answer],
  );

  // The children stand outside the level's provider, so a question doesn't change the level that
  // they read.
  return (
    <ConfirmContext value={ask}>
      {children}
      <OverlayLevelContext value={question?.level ?? 0}>
        <ResponsiveDialog open={isOpen} onOpenChange={() => answer(false)}>
          {question && <ConfirmDialog question={question} onAnswer={answer} />}
        </ResponsiveDialog>
      </OverlayLevelContext>
    </ConfirmContext>
  );
}

type ConfirmDialogProps = {
  question: ConfirmDialogRequest;
  onAnswer: (isConfirmed: boolean) => void;
};

function ConfirmDialog({ question, onAnswer }: ConfirmDialogProps) {
  const translate = useTranslate();
  // Read here rather than in the provider, because this component is rendered inside the
  // `ResponsiveDialog`.
  const { isSheet } = useDialogState();
  // A question counts as destructive unless the caller passes false.
  const { title, description, confirmLabel, cancelLabel, destructive = true } = question;
  return (
    <ResponsiveDialogContent showCloseButton={isSheet}>
      <DialogHeader>
        <DialogTitle className="text-base tracking-normal">{title}</DialogTitle>
        {description && <DialogDescription>{description}</DialogDescription>}
      </DialogHeader>
      <QuestionFooter>
        <Button variant="outline" onClick={() => onAnswer(false)}>
          {cancelLabel ?? translate("ulmera.common.actions.cancel")}
        </Button>
        <Button variant={destructive ? "destructive" : "default"} onClick={() => onAnswer(true)}>
          {confirmLabel ?? translate("ulmera.common.actions.confirm")}
        </Button>
      </QuestionFooter>
    </ResponsiveDialogContent>
  );
}
