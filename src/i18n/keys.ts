import type en from "./texts-en";
import type ru from "./texts-ru";

type PluralSuffix = "zero" | "one" | "few" | "many" | "other";

/** A plural set counts as one key: the engine picks the form by `count`. */
type WithoutSuffix<Key extends string> = Key extends `${infer Stem}_${PluralSuffix}` ? Stem : Key;

/** Keys that stand in both dictionaries; anything else fails the type check. */
export type TextKey = WithoutSuffix<keyof typeof en & string> &
  WithoutSuffix<keyof typeof ru & string>;

/**
 * The last parts of the keys that begin with `Prefix`. A screen that composes keys from a closed
 * set declares the set with this type, so that a missing member fails the type check.
 */
export type KeyTail<Prefix extends string> = TextKey extends infer Key
  ? Key extends `${Prefix}${infer Tail}`
    ? Tail
    : never
  : never;
