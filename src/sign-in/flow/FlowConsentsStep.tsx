/*
 * Lists the documents in `consents_required` and sends their acceptance back to the flow. Each
 * entry is matched with the public configuration for the current language, and the ticks are held
 * in `accepted` by document key. The submit button opens once each required key is ticked.
 */
import { type FormEvent, useState } from "react";
import { currentLanguage, useTranslate } from "@/i18n/i18n";
import { iamClient } from "@/identity/identity";
import { usePublicConfig } from "@/identity/public-config";
import { Button } from "@/ui/controls/Button";
import { findConsentDoc } from "@/widgets/legal/consent-documents";
import {
  AuthPageShell,
  ConsentList,
  type Consents,
  FlowErrorText,
  useFlowRequest,
} from "../frame/entry";
import type { StepProps } from "./step";

/** Asks to accept the documents that the service still misses. */
export function FlowConsentsStep({ state }: StepProps) {
  const translate = useTranslate();
  const { config } = usePublicConfig();
  const { send, isBusy, errorText } = useFlowRequest({ canStepUp: false });
  const [accepted, setAccepted] = useState<Consents>({});
  const required = state.consents_required ?? [];
  // `every` holds for an empty list, so with nothing required the button is enabled at once.
  const isComplete = required.every(({ key }) => key && accepted[key]);
  const known = config?.consents?.documents ?? [];
  // When the configuration is not loaded or has no matching document, the entry's own key, version
  // and link stand in, so the document can still be listed and ticked.
  const documents = required.flatMap(({ key, version = "", url }) => {
    if (!key) return [];
    const document = findConsentDoc(known, currentLanguage(), key, version);
    return [[key, document ?? { key, version, url }] as const];
  });

  const accept = (event: FormEvent) => {
    // This handler does not go through `handleSubmit`, so it has to stop the browser's own form
    // submission, which would reload the page.
    event.preventDefault();
    const consents = required.flatMap(({ key, version }) =>
      key && version ? [{ key, version }] : [],
    );
    void send(() => iamClient.flow.submit("accept_consents", { consents }));
  };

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
      <ConsentList documents={documents} accepted={accepted} onChange={setAccepted} />
      <FlowErrorText text={errorText || state.error?.message} isRetrying={isBusy} />
    </AuthPageShell>
  );
}
