/*
 * Lists the documents named in the flow's state, gathers the ticks locally and submits them
 * together once each is ticked. The public configuration only supplies titles and texts for the
 * rows; what has to be accepted comes from the flow alone. Errors of the request come before the
 * one that the state carries.
 */
import { type FormEvent, useState } from "react";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { usePublicConfig } from "@/identity/public-config";
import { Button } from "@/ui/controls/Button";
import { ConsentRow } from "../documents/ConsentRow";
import { findConsentDoc } from "../documents/consent-documents";
import { AuthPageShell } from "../frame/AuthPageShell";
import { FlowErrorText } from "../frame/FlowErrorText";
import { useFlowRequest } from "../frame/use-flow-request";
import type { StepProps } from "./step";

/** Asks to accept the documents that the service still misses. */
export function FlowConsentsStep({ state }: StepProps) {
  const translate = useTranslate();
  const { config } = usePublicConfig();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  // Holds keys, not versions; the versions are taken from `required` when the form is sent.
  const [accepted, setAccepted] = useState<readonly string[]>([]);
  const required = state.consents_required ?? [];
  // With "terms" and "privacy" required, ticking "terms" alone leaves the button disabled. An
  // empty list counts as complete.
  const isComplete = required.every(({ key }) => key && accepted.includes(key));

  const accept = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    const consents = required.flatMap(({ key, version }) =>
      key && version ? { key, version } : [],
    );
    void send(() => iamClient.flow.submit("accept_consents", { consents }));
  };
  // Works on the latest list, so two quick changes don't overwrite each other: ["terms"] plus
  // "privacy" gives both, and unticking "terms" leaves ["privacy"].
  const change = (key: string, isAccepted: boolean) =>
    setAccepted((keys) => (isAccepted ? [...keys, key] : keys.filter((other) => other !== key)));

  return (
    <AuthPageShell
      subtitle={translate("ulmera.flow.consents.subtitle")}
      onSubmit={accept}
      actions={
        <Button type="submit" size="lg" loading={isBusy} disabled={!isComplete}>
          {translate("ulmera.flow.consents.submit")}
        </Button>
      }
    >
      <div className="flex flex-col gap-3 rounded-2xl bg-tint-rest p-4">
        {required.map(({ key, version = "", url }) => {
          if (!key) return null;
          // Empty until the configuration has arrived, or if it never does; the rows are drawn
          // regardless.
          const documents = config?.consents?.documents ?? [];
          // Without a match the row falls back to what the flow itself says, and shows the key as
          // the document's name.
          const document = findConsentDoc(documents, currentLanguage(), key, version);
          return (
            <ConsentRow
              key={key}
              id={`consent-${key}`}
              document={document ?? { key, version, url }}
              isAccepted={accepted.includes(key)}
              onChange={(isAccepted) => change(key, isAccepted)}
            />
          );
        })}
      </div>
      <FlowErrorText text={errorText || state.error?.message} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
