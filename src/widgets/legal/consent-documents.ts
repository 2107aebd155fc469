import type { ConsentDocument } from "@/identity/api/config-api";
import { webUrl } from "@/text/share-links";

/** A document that can be named to the service. */
export type NamedDocument = ConsentDocument & { key: string; version: string };

const isNamed = (document: ConsentDocument): document is NamedDocument =>
  Boolean(document.key && document.version);

/** One document per key, in the user's language where there is one. */
export function consentDocsForLocale(
  documents: readonly ConsentDocument[],
  language: string,
  filter: (document: NamedDocument) => boolean = () => true,
): NamedDocument[] {
  const [wanted = ""] = language.split("-");
  const speaks = ({ locale = "" }: ConsentDocument) => locale.startsWith(wanted);
  const byKey = new Map<string, NamedDocument>();
  for (const document of documents) {
    if (!isNamed(document) || !filter(document)) continue;
    const kept = byKey.get(document.key);
    if (!kept || (speaks(document) && !speaks(kept))) byKey.set(document.key, document);
  }
  return [...byKey.values()];
}

export const findConsentDoc = (
  documents: readonly ConsentDocument[],
  language: string,
  key: string,
  version?: string,
): NamedDocument | undefined =>
  consentDocsForLocale(
    documents,
    language,
    (document) => document.key === key && (!version || document.version === version),
  )[0];

/** Names a document with its version in a form. */
export const consentDocKey = ({ key, version }: NamedDocument): string => `${key}@${version}`;

export const isHttpUrl = (text: string): boolean => webUrl(text) !== null;
