import type { ComponentProps } from "react";
import { currentLanguage } from "@/i18n/i18n";
import { RichText } from "@/i18n/RichText";
import { usePublicConfig } from "@/identity/public-config";
import { findConsentDoc } from "@/widgets/legal/consent-documents";
import { LegalDocumentLink } from "@/widgets/legal/LegalDocumentLink";

/** The documents by the tags that name them in the text. */
const documentKeys = { terms: "terms", aup: "acceptable_use", privacy: "privacy" };

/** What a guest agrees to with a press on the button of this name. */
export function GuestLegalNotice({ buttonLabel }: { buttonLabel: string }) {
  const known = usePublicConfig().config?.consents?.documents ?? [];
  const elements: ComponentProps<typeof RichText>["elements"] = {};
  for (const [tag, key] of Object.entries(documentKeys)) {
    const document = findConsentDoc(known, currentLanguage(), key);
    if (document) elements[tag] = <LegalDocumentLink document={document} />;
  }
  return (
    <p className="text-pretty text-muted-foreground text-xs leading-4.5 **:data-[slot=button]:font-normal **:data-[slot=button]:text-xs">
      <RichText
        textKey="ulmera.calls.guest.legalNotice"
        values={{ button: buttonLabel }}
        elements={elements}
      />
    </p>
  );
}
