/*
 * Limits the size of the controls that come with a message: rows, entries in a row, options and
 * the length of their texts. Both exported checks return nothing when all fits and throw the same
 * kind of refusal as soon as one limit is passed.
 */
import type {
  Message_Component,
  Message_ComponentRow,
  Message_ReplyKeyboard,
} from "@proto/ulmera/v1/domain/timeline_pb";
import { invalid } from "../core/refusals";
import { longest } from "./content";

const MOST_ROWS = 40;
const MOST_IN_ROW = 8;
const MOST_OPTIONS = 100;

/**
 * Counted in UTF-16 code units: 100 pass, 101 don't.
 */
const isLabel = (text: string): boolean => text.length <= longest.item;

function isModest({ id, kind }: Message_Component): boolean {
  if (!isLabel(id)) return false;
  if (kind.case === "button") {
    const { label, url = "" } = kind.value;
    return isLabel(label) && url.length <= longest.address;
  }
  // Of kinds other than buttons and selects, the id alone is measured.
  if (kind.case !== "select") return true;
  const { options, placeholder } = kind.value;
  // Each option brings two texts, so a select with 100 options has 201 texts to measure, its
  // placeholder included.
  const texts = [placeholder, ...options.flatMap(({ value, label }) => [value, label])];
  return options.length <= MOST_OPTIONS && texts.every(isLabel);
}

/** Refuses more than a reader's page can show under a message. */
export function requireFewControls(rows: readonly Message_ComponentRow[]): void {
  const isFew = rows.length <= MOST_ROWS;
  const fits = ({ components }: Message_ComponentRow) =>
    components.length <= MOST_IN_ROW && components.every(isModest);
  if (!isFew || !rows.every(fits)) throw invalid("too many or too long controls for a message");
}

/** The same for the buttons that stand in place of a keyboard. */
export function requireFewButtons({ rows }: Message_ReplyKeyboard): void {
  const isFew = rows.length <= MOST_ROWS;
  const fits = ({ buttons }: Message_ReplyKeyboard["rows"][number]) =>
    buttons.length <= MOST_IN_ROW && buttons.every(isLabel);
  if (!isFew || !rows.every(fits)) throw invalid("too many or too long buttons for a keyboard");
}
