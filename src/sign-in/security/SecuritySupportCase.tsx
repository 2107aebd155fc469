/*
 * Shows a support case with its messages and lets the person write to it while the flow allows
 * that. The list of messages stands apart from the form, so the closing screen can show it without
 * any way to reply. Sending and refreshing go through the runner of the page.
 */
import { useState } from "react";
import { useTranslate } from "@/i18n/i18n";
import type { SecurityFlowState } from "@/identity/flows/security-flow-state";
import { iamClient } from "@/identity/identity";
import { Textarea } from "@/ui/controls/Textarea";
import { ActionButton, ActionForm, type BlockProps } from "./block";

type Case = NonNullable<SecurityFlowState["case"]>;

/** What the person and support wrote to one another. */
export function SupportMessages({ case: { id, status, messages } }: { case: Case }) {
  const translate = useTranslate();
  // Only the author "support" is named as support; any other is shown as the person. Line breaks
  // in a message are kept.
  return (
    <div className="flex flex-col gap-2 rounded-2xl bg-tint-rest p-4 text-sm">
      <p className="text-muted-foreground">
        {translate("ulmera.security.support.caseId", { id })}
        {" · "}
        {translate("ulmera.security.support.status", { status })}
      </p>
      {messages.map(({ author, message, at }) => (
        <p key={`${at} ${message}`} className="wrap-anywhere whitespace-pre-wrap">
          <span className="font-semibold">
            {translate(
              author === "support"
                ? "ulmera.security.support.fromSupport"
                : "ulmera.security.support.fromYou",
            )}
            :
          </span>{" "}
          {message}
        </p>
      ))}
    </div>
  );
}

/** The case that support works on. */
export function SecuritySupportCase({ state, ...running }: BlockProps) {
  const translate = useTranslate();
  const { flow } = iamClient.security;
  const [message, setMessage] = useState("");
  const label = translate("ulmera.security.support.message");
  // The result is returned as well as checked here, since the runner needs it to report an error.
  // On an error the text stays in the field, ready to be sent again.
  const send = async () => {
    const result = await flow.submit("support_message", { message: message.trim() });
    // What was written isn't lost with the line.
    if (!result.error) setMessage("");
    return result;
  };
  // Stands after the hooks, which must run even without a case, because one may appear on a later
  // render.
  if (!state.case) return null;
  // Writing depends on "support_message", but refreshing needs only a case, so news can be fetched
  // even when no reply is allowed.
  return (
    <div className="flex flex-col gap-3">
      <SupportMessages case={state.case} />
      {state.next_actions.includes("support_message") && (
        <ActionForm
          {...running}
          action={send}
          disabled={!message.trim()}
          variant="outline"
          submitLabel={translate("ulmera.security.support.send")}
        >
          <Textarea
            size="lg"
            aria-label={label}
            placeholder={label}
            value={message}
            onChange={(event) => setMessage(event.target.value)}
          />
        </ActionForm>
      )}
      <ActionButton {...running} variant="ghost" action={() => flow.resume()}>
        {translate("ulmera.security.support.refresh")}
      </ActionButton>
    </div>
  );
}
