import type { Brings } from "@/shell/brings";
import { loadAhead, loadSoon } from "@/shell/load-ahead";
import { loadLibrary } from "./load-library";

/** Whoever is called takes part at once, even if an update has replaced the files meanwhile. */
const afterAllElse = { load: async () => loadSoon({ load: loadLibrary }) };

export const brings: Brings = { work: [loadAhead(afterAllElse)] };
