import type { Size } from "@/ui/controls/size-scale";

/** What goes with each avatar size: the letters, the presence dot and a topic's corners. */
export const avatarSizes: Record<Size, { text: string; dot: string; topicCorner: string }> = {
  "2xs": { text: "text-4xs", dot: "[--dot:0.375rem]", topicCorner: "rounded-sm" },
  xs: { text: "text-3xs", dot: "[--dot:0.5rem]", topicCorner: "rounded-sm" },
  sm: { text: "text-2xs", dot: "[--dot:0.5rem]", topicCorner: "rounded-md" },
  md: { text: "text-sm", dot: "[--dot:0.625rem]", topicCorner: "rounded-md" },
  row: { text: "text-[0.9375rem]", dot: "[--dot:0.625rem]", topicCorner: "rounded-xl" },
  lg: { text: "text-lg", dot: "[--dot:0.625rem]", topicCorner: "rounded-lg" },
  xl: { text: "text-2xl", dot: "[--dot:0.75rem]", topicCorner: "rounded-xl" },
  "2xl": { text: "text-3xl", dot: "[--dot:0.875rem]", topicCorner: "rounded-xl" },
  "3xl": { text: "text-4xl", dot: "[--dot:1rem]", topicCorner: "rounded-[2rem]" },
};
