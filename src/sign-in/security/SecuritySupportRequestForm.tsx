/*
 * Collects an identifier and a contact address for someone who can't prove who they are. The same
 * form serves two calls: within a flow it asks that flow for support and may add a message, and
 * without one it starts a recovery. In the second case it is folded behind a button until the
 * person opens it.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { Button } from "@/ui/controls/Button";
import { Textarea } from "@/ui/controls/Textarea";
import { FormField } from "../frame/entry";
import { ActionForm, type BlockProps, Hint } from "./block";

type Props = Omit<BlockProps, "state"> & {
  /** The running flow waits for it; without one it begins a recovery of its own. */
  pendingSupport?: boolean;
};

/** Asks support for help when nothing else proves who the person is. */
export function SecuritySupportRequestForm({ pendingSupport = false, ...running }: Props) {
  const translate = useTranslate();
  const { flow } = iamClient.security;
  // The prop sets only the first value. A form that mounts with `pendingSupport` is open from the
  // start, and nothing here closes it again.
  const [isOpen, setOpen] = useState(pendingSupport);
  const [identifier, setIdentifier] = useState("");
  const [contact, setContact] = useState("");
  const [message, setMessage] = useState("");
  const messageLabel = translate("ulmera.security.support.message");

  if (!isOpen) {
    return (
      <Button variant="ghost" size="lg" onClick={() => setOpen(true)}>
        {translate("ulmera.security.support.cantVerify")}
      </Button>
    );
  }
  // Both calls get trimmed values, matching the check that keeps the form disabled while either
  // field is blank.
  const request = () => {
    const person = { identifier: identifier.trim(), contact: contact.trim() };
    // A recovery takes no message, which is why the text area isn't shown in this case.
    if (!pendingSupport) return flow.recover(person);
    // The message is optional: "  " is trimmed to "" and becomes undefined, so a blank text isn't
    // passed on as a message.
    return flow.requestSupport({ ...person, message: message.trim() || undefined });
  };
  return (
    <section className="flex flex-col gap-3">
      <h2 className="text-center font-semibold">
        {translate("ulmera.security.support.cantVerify")}
      </h2>
      <Hint>{translate("ulmera.security.support.hint")}</Hint>
      <ActionForm
        {...running}
        action={request}
        disabled={!identifier.trim() || !contact.trim()}
        variant="outline"
        submitLabel={translate("ulmera.security.support.submit")}
      >
        <FormField
          autoComplete="username"
          autoCapitalize="none"
          placeholder={translate("ulmera.security.support.identifier")}
          value={identifier}
          onChange={(event) => setIdentifier(event.target.value)}
        />
        <FormField
          type="email"
          autoComplete="email"
          placeholder={translate("ulmera.security.support.contact")}
          value={contact}
          onChange={(event) => setContact(event.target.value)}
        />
        {pendingSupport && (
          <Textarea
            size="lg"
            aria-label={messageLabel}
            placeholder={messageLabel}
            value={message}
            onChange={(event) => setMessage(event.target.value)}
          />
        )}
      </ActionForm>
    </section>
  );
}
