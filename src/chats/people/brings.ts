import type { Brings } from "@/shell/brings";
import { loadAhead } from "@/shell/load-ahead";
import { LoadedContacts } from "./loaded-list";

export const brings: Brings = {
  // Whoever turns to their contacts finds them there.
  work: [loadAhead(LoadedContacts)],
};
