// npm run dev: the page and the service together. A change of the page shows at once, with what is
// on screen kept; the service starts anew after a change of its own.
import { spawn } from "node:child_process";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { root, setUp } from "./setup.mjs";

setUp();
const { build, createServer } = await import("vite");

const args = process.argv.slice(2);
const { values } = parseArgs({
  args,
  strict: false,
  options: { port: { type: "string", default: "8080" } },
});
const port = Number(values.port);
const servicePort = port + 1;

let service;
function startService() {
  const main = join(root, "dist/dev-service/main.js");
  const options = [...args, "--port", String(servicePort)];
  service = spawn(process.execPath, ["--enable-source-maps", main, ...options], {
    cwd: root,
    stdio: ["ignore", "pipe", "inherit"],
  });
  // Its own address would be taken for the page's.
  service.stdout.on("data", (text) =>
    process.stdout.write(`${text}`.replace(/^.*runs at.*$/m, "")),
  );
}
function restartService() {
  if (!service || service.exitCode !== null) return startService();
  service.once("exit", startService);
  service.kill();
}

// The page first: a build would mark this process as one of production, without hot reload.
const target = `http://127.0.0.1:${servicePort}`;
const page = await createServer({
  root,
  server: {
    port,
    strictPort: true,
    proxy: { "/ws": { target, ws: true }, "/v1": target, "/__media": target },
  },
});
await build({
  root,
  configFile: join(root, "vite.service.config.ts"),
  logLevel: "warn",
  build: { outDir: "dist/dev-service", watch: {} },
  plugins: [{ name: "restart-service", writeBundle: restartService }],
});
await page.listen();
page.printUrls();

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.on(signal, () => {
    service?.kill();
    process.exit(0);
  });
}
