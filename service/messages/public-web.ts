import { type LookupAddress, lookup } from "node:dns";
import http from "node:http";
import https from "node:https";
import { BlockList, isIP, isIPv4, type LookupFunction } from "node:net";
import { networkInterfaces } from "node:os";

const TIMEOUT_MS = 5000;
const LARGEST = 1024 * 1024;
const MOST_REDIRECTS = 5;

/** Networks that don't belong to the public web. */
const special = {
  4: [
    "0.0.0.0/8",
    "10.0.0.0/8",
    "100.64.0.0/10",
    "127.0.0.0/8",
    "169.254.0.0/16",
    "172.16.0.0/12",
    "192.0.0.0/24",
    "192.168.0.0/16",
    "198.18.0.0/15",
    "224.0.0.0/3",
  ],
  // All but 2000::/3, and of that the parts that stand for IPv4 addresses.
  6: ["::/3", "4000::/2", "8000::/1", "2001::/32", "2002::/16"],
};

/** Whether an address lies outside of this machine and of the networks that it belongs to. */
export function isPublicAddress(address: string): boolean {
  const family = isIPv4(address) ? 4 : 6;
  const own = Object.values(networkInterfaces()).flatMap((all) => all ?? []);
  const ofThisMachine = own.filter((one) => one.family === `IPv${family}`);
  const closed = new BlockList();
  for (const network of [...special[family], ...ofThisMachine.flatMap(({ cidr }) => cidr ?? [])]) {
    const [start = "", prefix] = network.split("/");
    closed.addSubnet(start, Number(prefix), `ipv${family}`);
  }
  return !closed.check(address, `ipv${family}`);
}

/**
 * Resolves a name for the connection itself, so that the address that was checked is the one that is
 * used.
 */
const lookupPublic: LookupFunction = (hostname, options, callback) => {
  lookup(hostname, { ...options, all: true }, (error, found: LookupAddress[]) => {
    const open = error ? [] : found.filter(({ address }) => isPublicAddress(address));
    const [first] = open;
    if (!first) callback(error ?? new Error(`${hostname} isn't a public address`), "");
    else if (options.all) callback(null, open);
    else callback(null, first.address, first.family);
  });
};

/** The text of a page of the public web; null for what is no page. */
export async function fetchPublicPage(url: string, stopping: AbortSignal): Promise<string | null> {
  const signal = AbortSignal.any([stopping, AbortSignal.timeout(TIMEOUT_MS)]);
  let next = new URL(url);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const response = await request(next, signal);
    const { statusCode = 0, headers } = response;
    if (statusCode >= 300 && statusCode < 400 && headers.location) {
      response.destroy();
      next = new URL(headers.location, next);
      continue;
    }
    const type = headers["content-type"] ?? "";
    if (statusCode !== 200 || !/^(text\/html|application\/xhtml\+xml)/i.test(type)) {
      response.destroy();
      return null;
    }
    return decodePage(await readStart(response), type);
  }
  return null;
}

function request(url: URL, signal: AbortSignal): Promise<http.IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, "");
  if (url.protocol !== "http:" && url.protocol !== "https:") throw new Error("not a web address");
  // An address that is no name is never looked up.
  if (isIP(host) && !isPublicAddress(host)) throw new Error(`${host} isn't a public address`);
  const { get } = url.protocol === "https:" ? https : http;
  const headers = {
    accept: "text/html",
    "accept-encoding": "identity",
    "user-agent": "Ulmera (link preview)",
  };
  return new Promise((resolve, reject) => {
    get(url, { signal, headers, lookup: lookupPublic, agent: false }, resolve).on("error", reject);
  });
}

/** The page as far as it may be read; what describes it stands at its beginning. */
async function readStart(response: http.IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of response as AsyncIterable<Buffer>) {
    chunks.push(chunk);
    size += chunk.length;
    if (size >= LARGEST) break;
  }
  return Buffer.concat(chunks).subarray(0, LARGEST);
}

function decodePage(bytes: Buffer, type: string): string {
  const start = `${type} ${bytes.toString("latin1", 0, 2048)}`;
  const charset = /charset=["']?([\w-]+)/i.exec(start)?.[1] ?? "utf-8";
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    // A charset that nobody knows.
    return bytes.toString("utf8");
  }
}
