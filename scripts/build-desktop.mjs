// npm run build:desktop: the page and the host of the packaged desktop app. What the page has to know of
// its surroundings comes from the environment, or from the file .env.desktop.
import { runTool, setUp } from "./setup.mjs";

setUp();
runTool("vite", ["build", "--mode", "desktop", "--logLevel", "warn"]);
runTool("vite", [
  "build",
  "--mode",
  "desktop",
  "--config",
  "vite.host.config.ts",
  "--logLevel",
  "warn",
]);
