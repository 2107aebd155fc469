export const SENDER_NAME_PALETTE = [
  "#e17076",
  "#eda86c",
  "#a695e7",
  "#7bc862",
  "#6ec9cb",
  "#65aadd",
  "#ee7aae",
] as const;

/** The colour of a name, the same everywhere for one id. */
export function senderNameColor(id: string | null | undefined): string {
  let hash = 0;
  for (let index = 0; index < (id ?? "").length; index++) {
    hash = (Math.imul(hash, 31) + (id as string).charCodeAt(index)) | 0;
  }
  return SENDER_NAME_PALETTE[Math.abs(hash) % SENDER_NAME_PALETTE.length] as string;
}
