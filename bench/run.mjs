// Prints how fast the client is, in Node and in the browser. Let the machine do nothing else meanwhile.
import { bringChromium } from "../scripts/chromium.mjs";
import { run, runTool, setUp } from "../scripts/setup.mjs";

setUp();
const service = ["--config", "vite.service.config.ts", "--outDir", "dist/bench"];
for (const name of ["sync", "chat-rows", "telemetry", "service"]) {
  runTool("vite", ["build", ...service, "--ssr", `bench/${name}.ts`, "--logLevel", "warn"]);
  run("node", ["--expose-gc", `dist/bench/${name}.js`]);
}
runTool("vite", ["build", "--logLevel", "warn"]);
runTool("vite", ["build", "--outDir", "dist/page-silent", "--logLevel", "warn"], {
  env: { ...process.env, VITE_TELEMETRY_ENABLED: "false" },
});
runTool("vite", ["build", "--config", "vite.dev.config.ts", "--logLevel", "warn"]);
bringChromium();
runTool("playwright", ["test", "--config", "bench/playwright.config.ts"]);
