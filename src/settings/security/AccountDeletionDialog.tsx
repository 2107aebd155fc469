/*
 * Shows one form that either asks for the deletion of the account or takes back a scheduled one,
 * chosen from the status held when the form mounts. A new request first loads the chats that stand
 * in the way, and only an empty list brings up the password field. Submitting sends the password
 * with the chosen request, and success closes the dialog. An error that a step-up can answer
 * leaves the intent in pendingDeletionIntent and opens the security flow instead.
 */
import type { Chat } from "@proto/ulmera/v1/domain/chat_pb";
import { type FormEvent, useEffect, useState } from "react";
import { clientAtom } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import {
  accountDeletion,
  cancelAccountDeletion,
  isDeletionScheduled,
  requestAccountDeletion,
} from "@/identity/account-deletion";
import { pendingDeletionIntent } from "@/identity/identity";
import { tryStepUp } from "@/identity/step-up";
import { useBusyRunner } from "@/identity/use-busy-runner";
import { uuidToString } from "@/schema/ids";
import { formatLongDateTime } from "@/text/dates";
import { Button } from "@/ui/controls/Button";
import { Field, FieldDescription, FieldLabel } from "@/ui/controls/Field";
import { PasswordInput } from "@/ui/controls/PasswordInput";
import { Spinner } from "@/ui/controls/Spinner";
import {
  DialogBody,
  DialogDescription,
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { ErrorLine } from "./SecuritySection";
import { useOpenSecurityFlow } from "./use-open-security-flow";

/**
 * The closing dot belongs to the prefix, so `${texts}title` gives
 * "ulmera.accountDeletion.dialog.title".
 */
const texts = "ulmera.accountDeletion.dialog.";

type Props = { open: boolean; onOpenChange: (open: boolean) => void };

/** Asks for the deletion of the account, or takes it back. */
export function AccountDeletionDialog(props: Props) {
  // The caller owns the open state: both props go straight through, and the form's close only
  // reports false to onOpenChange.
  return (
    <ResponsiveDialog {...props}>
      <ResponsiveDialogContent className="sm:max-w-md">
        {/* Mounted with each opening: nobody finds the last password. */}
        <DeletionForm close={() => props.onOpenChange(false)} />
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}

/** Chats that have to get another owner first. */
const deletionEligibility = async (): Promise<readonly Chat[]> =>
  (await clientAtom.get()?.users.deletionEligibility()) ?? [];

/**
 * An array is an answer, even an empty one; the two strings mean that there is none yet or that it
 * failed. That is why the form tests for typeof "object" before it reads a length.
 */
type Eligibility = readonly Chat[] | "loading" | "unavailable";

/**
 * Asks for the chats when isNeeded is true. Otherwise it starts with [] and sends nothing, so a
 * cancellation is ready from its first render and never passes through "loading".
 */
function useEligibility(isNeeded: boolean): Eligibility {
  const [eligibility, setEligibility] = useState<Eligibility>(isNeeded ? "loading" : []);
  useEffect(() => {
    if (!isNeeded) return;
    // The answer can arrive after the form has gone or isNeeded has changed. The cleanup clears
    // this flag, and show then drops the late answer.
    let isShown = true;
    const show = (found: Eligibility) => {
      if (isShown) setEligibility(found);
    };
    // The second handler turns a rejection into a state of its own; without it the spinner would
    // stay for good.
    deletionEligibility().then(show, () => show("unavailable"));
    return () => {
      isShown = false;
    };
  }, [isNeeded]);
  return eligibility;
}

function DeletionForm({ close }: { close: () => void }) {
  const translate = useTranslate();
  // As it was at the opening: what has been done must not turn the dialog over while it fades.
  const [status] = useState(() => accountDeletion.get());
  const isScheduled = isDeletionScheduled(status);
  const ownedChats = useEligibility(!isScheduled);
  const [password, setPassword] = useState("");
  const { busy, error, run } = useBusyRunner();
  const openFlow = useOpenSecurityFlow();
  // [] makes the form ready. A list of two chats, "loading" and "unavailable" don't, and then
  // neither the password field nor a usable submit button appears.
  const isReady = typeof ownedChats === "object" && ownedChats.length === 0;

  // Returns the outcome that run is to handle: the request's own result after a success or an
  // error that stays, and { error: null } once the security flow takes over, so that the
  // handed-over error isn't reported as a failure.
  const change = async () => {
    const request = isScheduled ? cancelAccountDeletion : requestAccountDeletion;
    const result = await request({ password });
    if (!result.error) {
      close();
      return result;
    }
    // If the step-up doesn't take the error on, the error stays the outcome and the form remains
    // open for another try.
    if (!(await tryStepUp(result.error))) return result;
    // Set before the flow opens, because this form won't be there afterwards to tell which of the
    // two requests was meant.
    pendingDeletionIntent.set(isScheduled ? "cancel" : "request");
    openFlow(); // the dialog goes with the page
    return { error: null };
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Repeats the condition of the submit button, so that a submit event from elsewhere can't send
    // a request before the chats are known or while another is running.
    if (isReady && !busy) void run(change);
  };
  // Has no text when delete_at is missing; the description then falls back to the general one,
  // even for a scheduled deletion.
  const datetime = status?.delete_at && formatLongDateTime(Date.parse(status.delete_at));
  return (
    <DialogForm onSubmit={submit}>
      <DialogHeader>
        <DialogTitle>
          {translate(isScheduled ? `${texts}cancelTitle` : `${texts}title`)}
        </DialogTitle>
        <DialogDescription>
          {isScheduled && datetime
            ? translate(`${texts}scheduledAt`, { datetime })
            : translate("ulmera.settings.security.deleteAccount.description")}
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4 text-sm">
        {ownedChats === "loading" && (
          <p className="flex items-center gap-2 text-muted-foreground">
            <Spinner /> {translate(`${texts}loading`)}
          </p>
        )}
        {ownedChats === "unavailable" && <p>{translate(`${texts}unavailable`)}</p>}
        {typeof ownedChats === "object" && ownedChats.length > 0 && (
          <OwnedChats chats={ownedChats} />
        )}
        {isReady && !isScheduled && <Consequences days={status?.grace_days ?? 7} />}
        {isScheduled && <p>{translate(`${texts}cancelHint`)}</p>}
        {isReady && (
          <Field>
            <FieldLabel>{translate(`${texts}password`)}</FieldLabel>
            <PasswordInput
              autoComplete="current-password"
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
            <FieldDescription>{translate(`${texts}passwordHint`)}</FieldDescription>
          </Field>
        )}
        <ErrorLine text={error} />
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={close}>
          {translate(`${texts}close`)}
        </Button>
        {(isReady || ownedChats === "loading") && (
          <DialogSubmit
            variant={isScheduled ? "outline" : "destructive"}
            disabled={!isReady || busy}
          >
            {translate(
              busy
                ? `${texts}submitting`
                : isScheduled
                  ? `${texts}confirmCancel`
                  : `${texts}confirm`,
            )}
          </DialogSubmit>
        )}
      </DialogFooter>
    </DialogForm>
  );
}

/**
 * Each chat goes by its title, else its handle, else an ellipsis. The || lets an empty title fall
 * through too: title "" with handle "team" shows "team".
 */
function OwnedChats({ chats }: { chats: readonly Chat[] }) {
  const translate = useTranslate();
  return (
    <div className="rounded-2xl bg-destructive-soft p-4">
      <p className="font-semibold text-destructive-text">{translate(`${texts}blockedTitle`)}</p>
      <p>{translate(`${texts}blockedHint`)}</p>
      <ul className="mt-2 list-disc pl-5">
        {chats.map(({ id, title, handle }) => (
          <li key={uuidToString(id)} className="wrap-anywhere">
            {title || handle || "…"}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The caller passes the status's grace_days, or 7 when there is none: 14 shows 14, a missing value
 * shows 7, and 0 would stay 0 because of the ??.
 */
function Consequences({ days }: { days: number }) {
  const translate = useTranslate();
  return (
    <div>
      <p className="font-semibold">{translate(`${texts}willTitle`)}</p>
      <ul className="mt-1 grid list-disc gap-1 pl-5 text-muted-foreground">
        <li>{translate(`${texts}willGrace`, { count: days })}</li>
        <li>{translate(`${texts}willProfile`)}</li>
        <li>{translate(`${texts}willMessages`)}</li>
        <li>{translate(`${texts}willLegal`)}</li>
      </ul>
    </div>
  );
}
