/*
 * Puts both whole dictionaries under i18next's default namespace, with nothing to load.
 */
import type { Resource } from "i18next";
import en from "./texts-en";
import ru from "./texts-ru";

export const startTexts: Resource = { en: { translation: en }, ru: { translation: ru } };
