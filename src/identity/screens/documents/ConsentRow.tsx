/*
 * Draws one checkbox for a legal document and keeps no state: the caller passes `isAccepted` in
 * and learns of a press through `onChange`.
 */
import { useTranslate } from "@/i18n/i18n";
import type { ConsentDocument } from "@/identity/api/config-api";
import { Checkbox } from "@/ui/controls/Checkbox";
import { FieldLabel } from "@/ui/controls/Field";
import { LegalDocumentLink } from "./LegalDocumentLink";

type Props = {
  /**
   * Ties the label to the checkbox, so it has to be unique on the page.
   */
  id: string;
  document: ConsentDocument;
  isAccepted: boolean;
  /**
   * Gets a plain boolean: a checkbox state other than `true` counts as not accepted.
   */
  onChange: (isAccepted: boolean) => void;
};

/** "I accept" and the document's name, which opens it. */
export function ConsentRow({ id, document, isAccepted, onChange }: Props) {
  const translate = useTranslate();
  return (
    <div className="flex gap-3">
      <Checkbox
        id={id}
        checked={isAccepted}
        onCheckedChange={(checked) => onChange(checked === true)}
      />
      <FieldLabel htmlFor={id} className="block pt-0.5 font-normal">
        {translate("ulmera.auth.register.acceptDocument")} <LegalDocumentLink document={document} />
      </FieldLabel>
    </div>
  );
}
