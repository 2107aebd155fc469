/*
 * Draws a panel with one checkbox per document and keeps no state of its own. What is ticked comes
 * in through `accepted`; a click hands a new record to `onChange`, and the box changes once the
 * owner passes that record back.
 */
import { useTranslate } from "@/i18n/i18n";
import type { ConsentDocument } from "@/identity/api/config-api";
import { Checkbox } from "@/ui/controls/Checkbox";
import { FieldLabel } from "@/ui/controls/Field";
import { LegalDocumentLink } from "@/widgets/legal/LegalDocumentLink";

/** Whether a document is accepted, by the name it has in the form. */
export type Consents = Readonly<Record<string, boolean>>;

type Props = {
  title?: string;
  /**
   * The name keys the row, the record and the id that ties label to box, so it must be unique in
   * the list.
   */
  documents: readonly (readonly [name: string, document: ConsentDocument])[];
  /**
   * Only `true` ticks a box; a missing name counts as not accepted.
   */
  accepted: Consents;
  /**
   * Gets a copy with one name changed: ticking b in {a: true} gives {a: true, b: true}.
   */
  onChange: (accepted: Consents) => void;
};

/** Documents to accept, each with a box of its own. */
export function ConsentList({ title, documents, accepted, onChange }: Props) {
  const translate = useTranslate();
  return (
    <fieldset className="rounded-2xl bg-tint-rest p-4">
      {/* Floating keeps it inside the panel. */}
      {title && <legend className="float-left mb-3 w-full font-semibold">{title}</legend>}
      <div className="clear-both flex flex-col gap-3">
        {documents.map(([name, document]) => (
          <div key={name} className="flex gap-3">
            <Checkbox
              id={`consent-${name}`}
              checked={accepted[name] === true}
              onCheckedChange={(checked) => onChange({ ...accepted, [name]: checked === true })}
            />
            <FieldLabel htmlFor={`consent-${name}`} className="block pt-0.5 font-normal">
              {translate("ulmera.auth.register.acceptDocument")}{" "}
              <LegalDocumentLink document={document} />
            </FieldLabel>
          </div>
        ))}
      </div>
    </fieldset>
  );
}
