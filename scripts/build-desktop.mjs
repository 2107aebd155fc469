// npm run build:desktop: the page and the host of the packaged desktop app. What they have to know of
// their surroundings comes from the environment, or from the file .env.desktop.
const { VITE_TELEMETRY_ENABLED: isTelemetryWanted } = process.env;
const { runTool, setUp } = await import("./setup.mjs");

// Only builds for this machine have telemetry without being told so.
if (isTelemetryWanted === undefined) delete process.env.VITE_TELEMETRY_ENABLED;
setUp();
const build = ["build", "--mode", "desktop", "--logLevel", "warn"];
runTool("vite", build);
runTool("vite", [...build, "--config", "vite.host.config.ts"]);
