// npm test: sets up what is missing, then types, lint and builds beside the unit tests, then browser tests.
// npm test -- composer: only the tests with that word in their path, and the builds that they need.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { bringChromium } from "./chromium.mjs";
import { root, runTool, setUp } from "./setup.mjs";

const words = process.argv.slice(2);
const isAskedFor = (path) => words.length === 0 || words.some((word) => path.includes(word));

const findTests = (...folders) =>
  folders.flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: "utf8" })
      .map((path) => `${folder}/${path.replaceAll("\\", "/")}`)
      .filter((path) => /\.(test|spec)\.tsx?$/.test(path) && isAskedFor(path)),
  );
const unitTests = findTests("src", "service");
const browserTests = findTests("e2e");
if (unitTests.length + browserTests.length === 0) {
  console.error(`No test has ${words.map((word) => `"${word}"`).join(" or ")} in its path.`);
  process.exit(1);
}

const start = (name, args, stdio) =>
  spawn(join(root, "node_modules", ".bin", name), args, {
    cwd: root,
    shell: process.platform === "win32",
    stdio,
  });

async function runUnitTests() {
  if (unitTests.length === 0) return true;
  const [status] = await once(start("vitest", ["run", ...unitTests], "inherit"), "close");
  return status === 0;
}

/** What the tool says comes in one piece between the lines of the unit tests. */
async function succeeds(name, ...args) {
  const tool = start(name, args, ["ignore", "pipe", "pipe"]);
  const said = [];
  for (const stream of [tool.stdout, tool.stderr]) stream.on("data", (part) => said.push(part));
  const [status] = await once(tool, "close");
  if (said.length > 0) process.stdout.write(Buffer.concat(said));
  return status === 0;
}

async function checkAndBuild() {
  const results = [];
  if (words.length === 0) {
    results.push(await succeeds("tsc"), await succeeds("biome", "check", "--error-on-warnings"));
  }
  for (const config of browserTests.length > 0 ? ["vite", "vite.dev", "vite.host"] : []) {
    const args = ["build", "--config", `${config}.config.ts`, "--logLevel", "warn"];
    results.push(await succeeds("vite", ...args));
  }
  return results.every(Boolean);
}

setUp();
const results = await Promise.all([checkAndBuild(), runUnitTests()]);
if (results.includes(false)) process.exit(1);
if (browserTests.length > 0) {
  bringChromium();
  runTool("playwright", ["test", ...browserTests]);
}
