/*
 * Splits the contacts list off behind a dynamic import.
 */
import { lazyPart } from "@/shell/lazy-part";

export const LoadedContacts = lazyPart(async () => (await import("./ContactsList")).ContactsList);
