import { type LookupAddress, lookup } from "node:dns";
import http, { type IncomingMessage } from "node:http";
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

/** What an address holds; null when it isn't there or is of no use. */
export type Found = { type: string; bytes: Buffer; isWhole: boolean };

/**
 * Gets something from the web. `mayAsk` decides about every address that is really connected to, also
 * behind redirects.
 */
export async function fetchFromWeb(
  url: string,
  stopping: AbortSignal,
  mayAsk = isPublicAddress,
): Promise<Found | null> {
  const signal = AbortSignal.any([stopping, AbortSignal.timeout(TIMEOUT_MS)]);
  let next = new URL(url);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const response = await request(next, signal, mayAsk);
    const { statusCode = 0, headers } = response;
    if (statusCode === 200) {
      return { type: headers["content-type"]?.toLowerCase() ?? "", ...(await readStart(response)) };
    }
    response.destroy();
    if (statusCode < 300 || statusCode > 399 || !headers.location) return null;
    next = new URL(headers.location, next);
  }
  return null;
}

function request(
  url: URL,
  signal: AbortSignal,
  mayAsk: (address: string) => boolean,
): Promise<IncomingMessage> {
  const host = url.hostname.replace(/^\[|\]$/g, "");
  if (url.protocol !== "http:" && url.protocol !== "https:") throw new Error("not a web address");
  // A host that is an address already is never looked up.
  if (isIP(host) && !mayAsk(host)) throw new Error(`${host} is out of bounds`);
  const { get } = url.protocol === "https:" ? https : http;
  const headers = { "accept-encoding": "identity", "user-agent": "Ulmera (link preview)" };
  const options = { signal, headers, lookup: lookupAllowed(mayAsk), agent: false };
  return new Promise((resolve, reject) => {
    get(url, options, resolve).on("error", reject);
  });
}

/** Looks names up for the connection itself: the address that was checked is the one that is used. */
const lookupAllowed =
  (mayAsk: (address: string) => boolean): LookupFunction =>
  (hostname, options, callback) => {
    lookup(hostname, { ...options, all: true }, (error, found: LookupAddress[]) => {
      const allowed = error ? [] : found.filter(({ address }) => mayAsk(address));
      const [first] = allowed;
      if (!first) callback(error ?? new Error(`${hostname} is out of bounds`), "");
      else if (options.all) callback(null, allowed);
      else callback(null, first.address, first.family);
    });
  };

async function readStart(response: IncomingMessage): Promise<Pick<Found, "bytes" | "isWhole">> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of response as AsyncIterable<Buffer>) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > LARGEST) break;
  }
  return { bytes: Buffer.concat(chunks).subarray(0, LARGEST), isWhole: size <= LARGEST };
}
