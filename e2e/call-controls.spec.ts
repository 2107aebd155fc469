/*
 * Puts two users into a group call and measures, mostly on Boris's page, what arrives of Anna's
 * sound and shared window. enterCall prepares a browser context, signs the user in and joins; its
 * install argument can replace a device function before the app starts. The functions handed to a
 * page run there and not in the test process, so they share state with the tests only through
 * globals such as peers and microphones. Each test makes its own browsers, while the hook supplies
 * the service and users.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import type { TestService, TestUser } from "../service/testing";
import { chatButton, desktop, openSignedIn } from "./testing/app-page";
import { playsUnasked, test, watchPeers } from "./testing/callers";
import { meetInHikes } from "./testing/hikes";
import { installSharingHost } from "./testing/sharing-host";

/* Anna does things in a call, and Boris sees and hears what has become of them. */

let service: TestService;
let anna: TestUser;
let boris: TestUser;
test.beforeEach(async () => {
  ({ service, anna, boris } = await meetInHikes());
});
test.afterEach(() => service.stop());

/** Signs somebody in and lets them into the call of the group. */
async function enterCall(browser: Browser, user: TestUser, install = () => {}): Promise<Page> {
  const context = await browser.newContext({ locale: "en-GB", ...desktop });
  // Init scripts run before a document's own scripts, so both must be added before openSignedIn
  // loads the app.
  await context.addInitScript(watchPeers);
  // The function is sent to the page as source text, so it can't use variables of this module.
  await context.addInitScript(install);
  const page = await context.newPage();
  await openSignedIn(page, service, user);
  await chatButton(page, "Hikes").click();
  await page
    .getByRole("main")
    .getByRole("button", { name: /^(Call|Join call)$/ })
    .click();
  await expect(control(page, "Leave call")).toBeVisible();
  return page;
}

const control = (page: Page, name: string) =>
  page.getByRole("region", { name: "Hikes" }).getByRole("button", { name, exact: true });

/** The loudest tone that reaches the page in a second, in hundreds of hertz; 0 for silence. */
const heardBy = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const context = new AudioContext();
    // With 8192 samples, a band is about 5.9 Hz wide at a sample rate of 48,000 Hz. No smoothing,
    // so that one look carries nothing over from the one before.
    const analyser = new AnalyserNode(context, { fftSize: 8192, smoothingTimeConstant: 0 });
    for (const peer of peers) {
      for (const { track } of peer.getReceivers()) {
        // Ended tracks stay with their receivers but bring no more sound.
        if (track.kind !== "audio" || track.readyState === "ended") continue;
        context.createMediaStreamSource(new MediaStream([track])).connect(analyser);
      }
    }
    const bands = new Float32Array(analyser.frequencyBinCount);
    // Levels are in decibels. A peak of -60 or lower never replaces these values, so the tone
    // stays 0, meaning silence.
    let [loudest, tone] = [-60, 0];
    // Ten looks, 100 ms apart, make up the second.
    for (let look = 0; look < 10; look++) {
      await new Promise((resolve) => setTimeout(resolve, 100));
      analyser.getFloatFrequencyData(bands);
      const peak = Math.max(...bands);
      if (peak <= loudest) continue;
      loudest = peak;
      // The band's number times its width gives the frequency: band 68 at 48,000 Hz is 68 × 48,000
      // / 8192, about 398 Hz, which is rounded to 4 below.
      tone = (bands.indexOf(peak) * context.sampleRate) / analyser.fftSize;
    }
    // The function is polled, so each run has to give its audio context back.
    await context.close();
    return Math.round(tone / 100);
  });

/** The colour of the shared window as the page shows it, while its picture moves. */
const seenBy = (page: Page): Promise<string> =>
  page.evaluate(async () => {
    // A video element has a width of 0 until it knows its picture, so empty ones are passed over.
    const video = [...document.querySelectorAll("video")].find(({ videoWidth }) => videoWidth > 0);
    if (!video) return "nothing";
    const before = video.getVideoPlaybackQuality().totalVideoFrames;
    await new Promise((resolve) => setTimeout(resolve, 500));
    // No new frame in half a second means that the picture stands still, even if it has the right
    // colour.
    if (video.getVideoPlaybackQuality().totalVideoFrames === before) return "a still";
    const pen = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D;
    // Shrinks the whole picture into a single pixel, whose red and blue are then compared; green
    // is skipped.
    pen.drawImage(video, 0, 0, 1, 1);
    const [red = 0, , blue = 0] = pen.getImageData(0, 0, 1, 1).data;
    return red > blue ? "red" : "blue";
  });

/**
 * Rejects as a browser does when the user denies access, so Boris joins without a microphone and
 * must still see and hear.
 */
function refuseDevices(): void {
  navigator.mediaDevices.getUserMedia = () =>
    Promise.reject(new DOMException("", "NotAllowedError"));
}

test("a window is shared with its own sound, then another one, and nothing of either stays", async ({
  openBrowser,
}) => {
  const [hers, his] = await Promise.all([
    openBrowser(playsUnasked).then((browser) => enterCall(browser, anna, installSharingHost)),
    openBrowser(playsUnasked).then((browser) => enterCall(browser, boris, refuseDevices)),
  ]);
  await expect(his.getByText("No microphone access")).toBeVisible();
  // Mutes Anna's microphone, so that it doesn't mix with the sound of the window that heardBy
  // measures.
  await control(hers, "Mute").click();
  const share = async (name: string) => {
    const picker = hers.getByRole("dialog", { name: "Screen sharing" });
    await picker.getByRole("button", { name }).click();
    await picker.getByRole("button", { name: "App audio" }).click();
    await picker.getByRole("button", { name: "Start stream" }).click();
  };
  // Polls because picture and sound take a while to arrive; a single look could still catch the
  // state before.
  const expectStream = async (colour: string, tone: number) => {
    await expect.poll(() => seenBy(his)).toBe(colour);
    await expect.poll(() => heardBy(his)).toBe(tone);
  };
  const choose = async (role: "menuitem" | "menuitemradio", name: string) => {
    await control(hers, "Screen sharing").click();
    await hers.getByRole(role, { name }).click();
  };

  // Before anything is shared the button has this name; choose() uses "Screen sharing", the name
  // it goes by during a stream.
  await control(hers, "Choose a screen or window").click();
  await share("Map");
  // 4 stands for about 400 Hz, and the 8 of the second window for about 800 Hz, so sound and
  // colour both tell the two apart.
  await expectStream("red", 4);
  await choose("menuitemradio", "720p · 15 fps");
  await choose("menuitem", "Change stream");
  await share("Player");
  await expectStream("blue", 8);
  await control(hers, "Stop stream").click();
  await expectStream("nothing", 0);
});

test("somebody who has turned the microphone down to nothing isn't heard, however small the call is", async ({
  openBrowser,
}) => {
  const [hers, his] = await Promise.all([
    openBrowser(playsUnasked).then((browser) => enterCall(browser, anna)),
    openBrowser(playsUnasked).then((browser) => enterCall(browser, boris)),
  ]);
  // Anna must be heard first, or the silence below would prove nothing.
  await expect.poll(() => heardBy(his)).toBeGreaterThan(0);
  await control(hers, "Microphone").click();
  // Home moves the slider to its lowest value.
  await hers.getByRole("slider", { name: "Sensitivity" }).press("Home");
  await hers.getByRole("menuitemcheckbox", { name: "Noise suppression" }).click();
  await hers.keyboard.press("Escape");
  await control(hers, "Minimise call").click();
  await expect(control(hers, "Minimise call")).toBeHidden();
  // Not polled on purpose: a poll would be content with one quiet second after several loud ones.
  // Two plain checks require both seconds to be silent.
  expect(await heardBy(his)).toBe(0);
  expect(await heardBy(his)).toBe(0);
});

/**
 * Declares the type only. The value exists in the page, where openMicrophonesLate sets it, and not
 * in the test process.
 */
declare global {
  /** Microphones that somebody asked for, and how to let them open. */
  var microphones: { isAsked: boolean; open: () => void; tracks: MediaStreamTrack[] };
}

function openMicrophonesLate(): void {
  globalThis.microphones = { isAsked: false, open: () => {}, tracks: [] };
  const isOpen = new Promise<void>((resolve) => {
    microphones.open = resolve;
  });
  // Bound to its owner, because the browser's method throws when it is called detached.
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (constraints) => {
    // Set before the wait, so the test can tell that a request is pending.
    microphones.isAsked = true;
    await isOpen;
    const stream = await open(constraints);
    // Keeps the tracks within the test's reach even after the app has let go of them.
    microphones.tracks.push(...stream.getTracks());
    return stream;
  };
}

test("a microphone that opens when the user has hung up already is closed at once", async ({
  openBrowser,
}) => {
  const hers = await enterCall(await openBrowser(), anna, openMicrophonesLate);
  // Hanging up before the app has asked would leave no late microphone to test.
  await expect.poll(() => hers.evaluate(() => microphones.isAsked)).toBe(true);
  await control(hers, "Leave call").click();
  await expect(control(hers, "Leave call")).toBeHidden();
  await hers.evaluate(() => microphones.open());
  // The expected list has one entry, so neither an empty list nor a live track passes.
  const states = () => hers.evaluate(() => microphones.tracks.map(({ readyState }) => readyState));
  // The media library itself would give up after 15 s.
  await expect.poll(states, { timeout: 10_000 }).toEqual(["ended"]);
});
