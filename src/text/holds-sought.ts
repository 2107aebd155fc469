const withoutCase = (text: string): string => text.toLowerCase().replaceAll("ё", "е");

/** Whether what somebody types to find it is part of a text: "Алёна" is found by "алена" as well. */
export const holdsSought = (text: string, typed: string): boolean =>
  withoutCase(text).includes(withoutCase(typed));
