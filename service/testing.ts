import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { ServiceOptions } from "./options";
import { type Service, startService } from "./service";

export type TestServiceOptions = Partial<ServiceOptions> & {
  /** The folder of built pages below `dist`: the product or the development pages. */
  pages?: "page" | "dev";
};

/** A service for one test file, in the test's own process, on a free port and with no data. */
export async function startTestService({ pages = "page", ...options }: TestServiceOptions = {}) {
  const data = mkdtempSync(join(tmpdir(), "ulmera-"));
  const service: Service = await startService(
    {
      host: "127.0.0.1",
      port: 0,
      data,
      seed: "empty",
      edition: "b2c",
      cycle: "beta",
      registration: "open",
      previews: false,
      ...options,
    },
    fileURLToPath(new URL(`../dist/${pages}`, import.meta.url)),
  );
  return {
    url: service.url,
    async stop(): Promise<void> {
      await service.stop();
      rmSync(data, { recursive: true });
    },
  };
}

export type TestService = Awaited<ReturnType<typeof startTestService>>;
