import i18next from "i18next";
import { cloneElement, createElement, Fragment, type ReactElement, type ReactNode } from "react";
import type { TextValues } from "./i18n";
import { useTranslate } from "./i18n";
import type { TextKey } from "./keys";
import { splitTagged } from "./tagged";

type Props = {
  textKey: TextKey;
  values?: TextValues;
  /** The element for each tag of the text, by the tag's name; without one the text stands alone. */
  elements: Record<string, ReactElement<{ children?: ReactNode }>>;
};

/** A text whose tagged parts are drawn as elements. */
export function RichText({ textKey, values, elements }: Props) {
  useTranslate();
  const template = i18next.t(textKey, { skipInterpolation: true, count: values?.count as number });
  const parts = splitTagged(template, values).map(({ tag, text }) => {
    const element = tag === null ? undefined : elements[tag];
    return element ? cloneElement(element, undefined, text) : text;
  });
  // As separate children: the parts of one text keep their places and need no keys.
  return createElement(Fragment, null, ...parts);
}
