import { createHash } from "node:crypto";
import { loadEnv, type Plugin } from "vite";
import { DESKTOP_MODE } from "./desktop-page.ts";

/** Lies beside the built pages. The service sends each page with its policy from here. */
const POLICIES = "page-policies.json";

/** The services that a build may be told to find elsewhere. */
const elsewhere = ["VITE_IAM_BASE_URL", "VITE_WS_URL", "VITE_TELEMETRY_ENDPOINT"] as const;

const scripts = /<script\b([^>]*)>([\s\S]*?)<\/script>/g;

/** Only a header can say who may show the page in a frame. */
const onlyInHeaders = ["frame-ancestors"];

/** Where a page may get code, pictures and data from: its own service, and nobody else. */
function policyOf(html: string, services: readonly string[], leftOut: readonly string[]): string {
  const found = [...html.matchAll(scripts)].map(([, attributes = "", code = ""]) => ({
    address: attributes.match(/\bsrc="([^"]+)"/)?.[1],
    hash: `'sha256-${createHash("sha256").update(code).digest("base64")}'`,
  }));
  const inline = found.flatMap(({ address, hash }) => (address ? [] : [hash]));
  // The one script of others that a page's head may load: analytics, which also reports there.
  const foreign = found.flatMap(({ address = "" }) => originsOf(address));
  const directives: Record<string, readonly string[]> = {
    "default-src": ["'none'"],
    // Our own WebAssembly is compiled by our own scripts; no text becomes code.
    "script-src": ["'self'", "'wasm-unsafe-eval'", ...inline, ...foreign],
    // Components put their styles into the page while they run.
    "style-src": ["'self'", "'unsafe-inline'"],
    "font-src": ["'self'", "data:"],
    "img-src": ["'self'", "blob:", "data:", ...services],
    "media-src": ["'self'", "blob:", "data:", ...services],
    "connect-src": ["'self'", "blob:", "data:", ...services, ...foreign],
    "worker-src": ["'self'"],
    "manifest-src": ["'self'"],
    "form-action": ["'self'"],
    "base-uri": ["'none'"],
    "frame-ancestors": ["'none'"],
  };
  return Object.entries(directives)
    .filter(([name]) => !leftOut.includes(name))
    .map(([name, sources]) => [name, ...new Set(sources)].join(" "))
    .join("; ");
}

/** Where an absolute address leads, by requests and by sockets; nothing for one of our own. */
function originsOf(address: string): string[] {
  if (!URL.canParse(address)) return [];
  const { protocol, host } = new URL(address);
  const isSafe = protocol === "https:" || protocol === "wss:";
  return isSafe ? [`https://${host}`, `wss://${host}`] : [`http://${host}`, `ws://${host}`];
}

/** Before the page's first script. Its encoding stays ahead: browsers look for that near the start. */
function withPolicy(html: string, services: readonly string[]): string {
  const encoding = '<meta charset="utf-8" />';
  if (!html.includes(encoding)) throw new Error(`A page without ${encoding} has no place for one.`);
  const policy = policyOf(html, services, onlyInHeaders);
  return html.replace(
    encoding,
    `${encoding}\n    <meta http-equiv="Content-Security-Policy" content="${policy}" />`,
  );
}

/**
 * Writes the Content-Security-Policy of every built page beside it. The desktop app's page has it in
 * its head: a file comes without headers.
 */
export const pagePolicy = (): Plugin => {
  let services: string[] = [];
  let isFile = false;
  return {
    name: "page-policy",
    apply: "build",
    configResolved({ mode, envDir }) {
      const env = loadEnv(mode, envDir || process.cwd());
      isFile = mode === DESKTOP_MODE;
      services = elsewhere.flatMap((name) => originsOf(env[name] ?? ""));
    },
    generateBundle: {
      order: "post",
      handler(_, bundle) {
        const policies: Record<string, string> = {};
        for (const file of Object.values(bundle)) {
          if (file.type !== "asset" || !file.fileName.endsWith(".html")) continue;
          const html = String(file.source);
          if (isFile) file.source = withPolicy(html, services);
          else policies[file.fileName] = policyOf(html, services, []);
        }
        if (isFile) return;
        const source = JSON.stringify(policies, null, 2);
        this.emitFile({ type: "asset", fileName: POLICIES, source });
      },
    },
  };
};
