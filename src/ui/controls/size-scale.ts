/** The sizes that avatars, icon buttons and icon tiles share; "row" is that of chats in lists. */
export type Size = "2xs" | "xs" | "sm" | "md" | "row" | "lg" | "xl" | "2xl" | "3xl";

/** Box and icon of each size; in rem, so that both follow the text size. */
export const AVATAR_SIZE_CLASSES: Record<Size, { box: string; icon: string }> = {
  "2xs": { box: "size-4", icon: "[&_svg]:size-3 [&_svg]:stroke-2" },
  xs: { box: "size-6", icon: "[&_svg]:size-4 [&_svg]:stroke-2" },
  sm: { box: "size-8", icon: "[&_svg]:size-4 [&_svg]:stroke-2" },
  md: { box: "size-10", icon: "[&_svg]:size-5" },
  row: { box: "size-11", icon: "[&_svg]:size-5" },
  lg: { box: "size-14", icon: "[&_svg]:size-6" },
  xl: { box: "size-20", icon: "[&_svg]:size-8" },
  "2xl": { box: "size-24", icon: "[&_svg]:size-10" },
  "3xl": { box: "size-32", icon: "[&_svg]:size-12" },
};
