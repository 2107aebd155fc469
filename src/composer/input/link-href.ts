import { LONGEST_ADDRESS } from "@/text/formatted-text";

const allowedSchemes = new Set(["http", "https", "mailto", "tel"]);

/**
 * The address of a link as it is stored, or null when it may not be one. Without a scheme it is a
 * web address.
 */
export function sanitizeLinkHref(value: string): string | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they would hide a scheme from the check
  const href = value.replace(/[\s\u0000-\u001f]/g, "");
  if (href === "") return null;
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(href)?.[1];
  const address = scheme === undefined ? `https://${href}` : href;
  const isAllowed = scheme === undefined || allowedSchemes.has(scheme.toLowerCase());
  return isAllowed && address.length <= LONGEST_ADDRESS ? address : null;
}
