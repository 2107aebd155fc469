// npm run dev: the page and the service together. Components and styles change under what is on screen;
// for other code the page loads anew, and the service starts anew after a change of its own.
import { once } from "node:events";
import { createServer as createProbe } from "node:net";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { buildService, runService } from "./service.mjs";
import { root } from "./setup.mjs";

const args = process.argv.slice(2);
const folder = "dev-service";
buildService(args, folder);
const { build, createServer } = await import("vite");

const { values } = parseArgs({
  args,
  strict: false,
  options: {
    host: { type: "string", default: "127.0.0.1" },
    port: { type: "string", default: "8080" },
  },
});

/** The service stands behind the page's port, on one that nobody has to choose. */
async function findFreePort() {
  const probe = createProbe().listen(0, values.host);
  await once(probe, "listening");
  const { port } = probe.address();
  probe.close();
  return port;
}
const servicePort = await findFreePort();
const target = `http://${values.host}:${servicePort}`;

// The page first: a build would mark this process as one of production, without hot reload.
const page = await createServer({
  root,
  server: {
    host: values.host,
    port: Number(values.port),
    strictPort: true,
    proxy: {
      "/ws": { target, ws: true },
      "/v1": target,
      "/__media": target,
      "/telemetry": target,
    },
  },
});
await page.listen();
const [address] = [...page.resolvedUrls.local, ...page.resolvedUrls.network];

let service;
function startService() {
  // Later starts find what the first one has sown.
  const isForStart = (arg, at) => !arg.startsWith("--seed") && args[at - 1] !== "--seed";
  const given = service ? args.filter(isForStart) : args;
  service = runService([...given, "--port", String(servicePort)], folder, "pipe");
  service.stdout.on("data", (text) =>
    process.stdout.write(`${text}`.replaceAll(`${target}/`, address)),
  );
}
function restartService() {
  if (!service || service.exitCode !== null) return startService();
  service.once("exit", startService);
  service.kill();
}
await build({
  root,
  configFile: join(root, "vite.service.config.ts"),
  logLevel: "warn",
  build: { outDir: join("dist", folder), watch: {} },
  plugins: [{ name: "restart-service", writeBundle: restartService }],
});

for (const signal of ["SIGINT", "SIGTERM"]) {
  process.on(signal, () => {
    if (!service || service.exitCode !== null) process.exit();
    service.removeAllListeners("exit");
    service.once("exit", () => process.exit());
    service.kill();
  });
}
