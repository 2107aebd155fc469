/*
 * Asks for the limits of a new invite link and has the server make it. The two fields are kept as
 * typed text and become numbers only on submit, in linkLimits, which also turns days into a point
 * in time. The typed text outlives closing, as the state belongs to this component and not to the
 * dialog's content. Only a link that was made sets the fields back.
 */
import { useState } from "react";
import { ulmera } from "@/client/current-client";
import { useTranslate } from "@/i18n/i18n";
import { pageLog } from "@/telemetry/page-log";
import { Field, FieldLabel } from "@/ui/controls/Field";
import { Input } from "@/ui/controls/Input";
import {
  DialogFooter,
  DialogForm,
  DialogHeader,
  DialogSubmit,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { toastError } from "@/ui/overlays/toast-error";
import { linkLimits } from "./link-limits";

const texts = "ulmera.settings.peer.invites";
/**
 * linkLimits reads "0" as no limit, and an emptied field as well, since Number("") is 0.
 */
const noLimits = { usageLimit: "0", ttlDays: "0" };

type Props = { chatId: string; open: boolean; onOpenChange: (open: boolean) => void };

/** Makes a link. Who closes it finds what they typed again. */
export function CreateInviteLinkDialog({ chatId, open, onOpenChange }: Props) {
  const translate = useTranslate();
  const [typed, setTyped] = useState(noLimits);
  const [isCreating, setCreating] = useState(false);
  const create = async () => {
    // Disabling the button isn't all: a second submit while the first is on its way must not make
    // a second link.
    if (isCreating) return;
    setCreating(true);
    try {
      // The days count from the moment of submitting, not from when the dialog was opened. Typed
      // "0.5" uses and "2.7" days give 1 use and an end 2 days from now.
      const limits = linkLimits(typed.usageLimit, typed.ttlDays, Date.now());
      await ulmera().invites.createChatLink(chatId, limits);
      setTyped(noLimits);
      onOpenChange(false);
    } catch (error) {
      pageLog("web", "error", "[invites] create failed", { err: String(error) });
      toastError("ulmera.settings.chat.errors.saveFailed", error);
    }
    // Stands behind the try, so that after a failure the user can submit again with what they
    // typed.
    setCreating(false);
  };
  return (
    <ResponsiveDialog open={open} onOpenChange={onOpenChange}>
      <ResponsiveDialogContent aria-describedby={undefined} className="sm:max-w-sm">
        <DialogForm
          noValidate
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the page anew.
            event.preventDefault();
            void create();
          }}
        >
          <DialogHeader>
            <DialogTitle>{translate(`${texts}.newLink`)}</DialogTitle>
          </DialogHeader>
          <div className="grid grid-cols-2 gap-3">
            {(["usageLimit", "ttlDays"] as const).map((name) => (
              <Field key={name}>
                <FieldLabel>{translate(`${texts}.${name}`)}</FieldLabel>
                <Input
                  type="number"
                  inputMode="numeric"
                  min={0}
                  step={1}
                  className="[appearance:textfield]"
                  value={typed[name]}
                  onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
                />
              </Field>
            ))}
          </div>
          <p className="text-muted-foreground text-xs">{translate(`${texts}.limitsHint`)}</p>
          <DialogFooter>
            <DialogSubmit disabled={isCreating} loading={isCreating}>
              {translate(`${texts}.create`)}
            </DialogSubmit>
          </DialogFooter>
        </DialogForm>
      </ResponsiveDialogContent>
    </ResponsiveDialog>
  );
}
