import { readFileSync } from "node:fs";
import { defineConfig, mergeConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import page, { allTexts } from "./vite.config.ts";

/** Since 25 Node.js has one of its own: empty, and in the way of the one that comes with a document. */
const noWebStorage = "--no-experimental-webstorage";

const needsDocument = ({ moduleId }: TestSpecification) =>
  Number(readFileSync(moduleId, "utf8").startsWith("// @vitest-environment"));

/** Only files of the same environment can follow one another in a process. */
class ByEnvironment extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    return sorted.sort((a, b) => needsDocument(b) - needsDocument(a));
  }
}

export default mergeConfig(
  page,
  defineConfig({
    test: {
      include: ["src/**/*.test.{ts,tsx}", "service/**/*.test.ts"],
      // Files that need a document say so in their first line.
      environment: "node",
      alias: allTexts,
      isolate: false,
      execArgv: process.allowedNodeEnvironmentFlags.has(noWebStorage) ? [noWebStorage] : [],
      // What passing tests provoke on purpose would hide the error of the one that fails.
      silent: "passed-only",
      setupFiles: ["scripts/clean-world.ts"],
      sequence: { sequencer: ByEnvironment },
      // Only what never ends takes that long: a busy machine is slow, not wrong.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 30_000 } },
    },
  }),
);
