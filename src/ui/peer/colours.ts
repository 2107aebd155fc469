/**
 * The theme's colour of a person or chat, the same everywhere for one id. Like all theme colours it
 * holds bare HSL parts: hsl(…) goes around it.
 */
export function peerColorVar(id: string | null | undefined): string {
  let hash = 0;
  for (let index = 0; index < (id ?? "").length; index++) {
    hash = (Math.imul(hash, 31) + (id as string).charCodeAt(index)) | 0;
  }
  return `var(--peer-color-${((hash % 12) + 12) % 12})`;
}

const channels = (colour: number) => [16, 8, 0].map((shift) => (colour >> shift) & 0xff);

/** A colour stored as a 24-bit number. */
export const rgbFromInt = (colour: number): string => `rgb(${channels(colour).join(" ")})`;

/** Whether letters on the colour must be dark. */
export function isLightColour(colour: number): boolean {
  const [red = 0, green = 0, blue = 0] = channels(colour);
  return red * 0.299 + green * 0.587 + blue * 0.114 > 140;
}
