import { ValueStore } from "@/lib/store/value-store";

/**
 * The timeline in front of the user while something has just come there: mostly it is read in a
 * moment, and a number that goes again at once would only push its neighbours about.
 */
export const readAtOnceId = new ValueStore<string | null>(null);
