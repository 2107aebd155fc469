import { type Browser, expect, type LaunchOptions, type Page } from "@playwright/test";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
// The service loads this with its first call. On a busy machine that takes longer than pages wait for a room.
import "../../service/calls/media/room";
import type { TestService, TestUser } from "../../service/testing";
import { test as base } from "./test";

/** Without a network, a browser wouldn't look for the service on its own machine. */
const callArguments = ["--allow-loopback-in-peer-connection"];
/** Lets a page play sound that nobody has pressed anything in yet. */
export const playsUnasked = "--autoplay-policy=no-user-gesture-required";

type Fixtures = { openBrowser: (...args: string[]) => Promise<Browser> };

/** Opens a browser for each person in a call: two pages of one may get no picture from its camera. */
export const test = base.extend<Fixtures>({
  openBrowser: async ({ playwright, launchOptions }, use) => {
    const browsers: Browser[] = [];
    await use(async (...args) => {
      const options: LaunchOptions = {
        ...launchOptions,
        args: [...(launchOptions.args ?? []), ...callArguments, ...args],
      };
      const browser = await playwright.chromium.launch(options);
      browsers.push(browser);
      return browser;
    });
    await Promise.all(browsers.map((browser) => browser.close()));
  },
});

/** Opens a bare page for somebody, with nothing but the media library, and joins a call there. */
export async function joinOnBarePage(
  browser: Browser,
  service: TestService,
  user: TestUser,
  callId: Uuid | undefined,
): Promise<Page> {
  const page = await browser.newPage();
  await page.goto(new URL("dev/calls.html", service.url).href);
  const { livekitUrl, livekitToken } = await service.as(user).call.joinCall({ callId });
  await page.evaluate(([url, token]) => callPage.join(url, token), [
    livekitUrl,
    livekitToken,
  ] as const);
  return page;
}

/** What reached a page in a call until now. */
export type Received = { frames: number; soundBytes: number };

declare global {
  var peers: Set<RTCPeerConnection>;
  var contexts: AudioContext[];
}

/** Runs before the page's own code, and keeps its connections for `receivedBy`. */
export function watchPeers(): void {
  const peers = new Set<RTCPeerConnection>();
  globalThis.peers = peers;
  globalThis.contexts = [];
  globalThis.AudioContext = class extends AudioContext {
    constructor(options?: AudioContextOptions) {
      super(options);
      contexts.push(this);
    }
  };
  globalThis.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      peers.add(this);
    }
  };
}

export const receivedBy = (page: Page): Promise<Received> =>
  page.evaluate(async () => {
    const received = { frames: 0, soundBytes: 0 };
    for (const peer of peers) {
      for (const report of (await peer.getStats()).values()) {
        if (report.type !== "inbound-rtp") continue;
        if (report.kind === "video") received.frames += report.framesDecoded;
        else received.soundBytes += report.bytesReceived;
      }
    }
    return received;
  });

/** Waits until sound, and pictures, stream to each of them. */
export async function expectTalk(pages: readonly Page[], hasPictures = true): Promise<void> {
  for (const page of pages) {
    let before = await receivedBy(page);
    const streams = async () => {
      const now = await receivedBy(page);
      const [sound, frames] = [now.soundBytes - before.soundBytes, now.frames - before.frames];
      before = now;
      return sound > 500 && (!hasPictures || frames > 2);
    };
    await expect.poll(streams, { intervals: [1000] }).toBe(true);
  }
}
