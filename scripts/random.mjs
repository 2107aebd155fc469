// npm run random -- 20: lets people do random things with that many new seeds, after those that once
// failed. Each seed's number stands in the name of its test; SEEDS=1,2,3 plays these alone.
import { runTool, setUp } from "./setup.mjs";

setUp();
const NEW_SEEDS = process.argv[2] ?? "10";
runTool("vitest", ["run", "random-sync"], { env: { ...process.env, NEW_SEEDS } });
