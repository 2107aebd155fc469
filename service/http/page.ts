import { createReadStream, readFileSync, statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, normalize, relative, sep } from "node:path";
import { pipeline } from "node:stream";
import { promisify } from "node:util";
import { brotliCompress, constants } from "node:zlib";
import { answerRange } from "../media/byte-range";

const types: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".mp3": "audio/mpeg",
  ".wasm": "application/wasm",
  ".txt": "text/plain; charset=utf-8",
};

/** A quarter of a second for the whole page. The best quality takes ten, for a tenth less. */
const compression = { params: { [constants.BROTLI_PARAM_QUALITY]: 6 } };

/** The code and styles that were asked for, compressed once: their names change with what is in them. */
const compressed = new Map<string, Promise<Buffer>>();

function compress(file: string): Promise<Buffer> {
  const known = compressed.get(file);
  if (known) return known;
  const coming = readFile(file).then((bytes) => promisify(brotliCompress)(bytes, compression));
  compressed.set(file, coming);
  coming.catch(() => compressed.delete(file));
  return coming;
}

function fileSize(path: string): number | null {
  try {
    const found = statSync(path);
    return found.isFile() ? found.size : null;
  } catch {
    return null; // Nothing is there, or no disk could hold such a name.
  }
}

/** What each page may load, as its build has written it down. */
function readPolicies(folder: string): Record<string, string> {
  try {
    return JSON.parse(readFileSync(join(folder, "page-policies.json"), "utf8"));
  } catch {
    return {}; // Nothing is built: a service that only tests talk to.
  }
}

/** Serves the built page; every address that is no file is the page itself. */
export function servePage(folder: string) {
  const policies = readPolicies(folder);
  return (request: IncomingMessage, response: ServerResponse): void => {
    if (request.method !== "GET" && request.method !== "HEAD") {
      response.writeHead(405).end();
      return;
    }
    let path: string;
    try {
      path = decodeURIComponent(new URL(request.url ?? "/", "http://host").pathname);
    } catch {
      response.writeHead(400).end();
      return;
    }
    if (path === "/robots.txt") {
      response.writeHead(200, { "content-type": types[".txt"] });
      response.end("User-agent: *\nDisallow: /\n");
      return;
    }
    let file = normalize(join(folder, path));
    let size = file.startsWith(folder + sep) && !path.includes("\0") ? fileSize(file) : null;
    const isAsset = path.startsWith("/assets/");
    if (size === null && !isAsset) {
      file = join(folder, "index.html");
      size = fileSize(file);
    }
    if (size === null) {
      // A missing script must not be the page: a service worker would keep it as code.
      response.writeHead(404).end();
      return;
    }
    const policy = policies[relative(folder, file).replaceAll(sep, "/")];
    const headers = {
      "content-type": types[extname(file)] ?? "application/octet-stream",
      "cache-control": isAsset ? "public, max-age=31536000, immutable" : "no-cache",
      "x-content-type-options": "nosniff",
      ...(policy && { "content-security-policy": policy, "referrer-policy": "no-referrer" }),
    };
    const isHead = request.method === "HEAD";
    const sendAsItIs = () => {
      const { status, headers: ofPiece, piece } = answerRange(request.headers.range, size);
      response.writeHead(status, { ...(status !== 416 && headers), ...ofPiece });
      if (isHead || !piece) response.end();
      // Ends both when either breaks off. The caller sees that the answer isn't whole.
      else pipeline(createReadStream(file, piece), response, () => {});
    };
    const canUnpack = /\bbr\b/.test(String(request.headers["accept-encoding"]));
    if (!(isAsset && canUnpack && /\.(js|css)$/.test(file))) {
      sendAsItIs();
      return;
    }
    compress(file).then((bytes) => {
      const packed = { "content-encoding": "br", "content-length": bytes.length };
      response.writeHead(200, { ...headers, ...packed, vary: "accept-encoding" });
      response.end(isHead ? undefined : bytes);
    }, sendAsItIs);
  };
}
