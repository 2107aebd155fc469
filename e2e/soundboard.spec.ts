/*
 * Plays sounds in calls between browsers and judges them by what arrives: secondsHeard measures
 * inside the receiving page how long a pitch lasts. Before each test a new service is set up with
 * the chat Hikes and its owner anna, and the helpers work on these shared variables. secondsHeard
 * goes through the peers of a page, so watchPeers has to run there before the call connects. The
 * last test needs no call and edits the list of sounds in the chat settings.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import { CallGrant } from "@proto/ulmera/v1/domain/call_pb";
import type { Uuid } from "@proto/ulmera/v1/domain/uuid_pb";
import { tone } from "../service/seed/sounds";
import type { TestService, TestUser } from "../service/testing";
import { openChatAs } from "./testing/app-page";
import { playsUnasked, test, watchPeers } from "./testing/callers";
import { meetInHikes } from "./testing/hikes";
import { storeFile } from "./testing/stored-file";

/* Sounds that people bring along, and play to everybody in a call. */

let service: TestService;
let anna: TestUser;
let chatId: Uuid;
test.beforeEach(async () => {
  ({ service, anna, chatId } = await meetInHikes({ owner: "anna" }));
});
test.afterEach(() => service.stop());

/**
 * Looks only inside the region of the call. The exact name matters, as "Mute" would otherwise
 * match "Unmute" too.
 */
const control = (page: Page, name: string) =>
  page.getByRole("region", { name: "Hikes" }).getByRole("button", { name, exact: true });

/**
 * It has to be var: a let or const declared here would not be known to the type checker as a
 * property of globalThis.
 */
declare global {
  /** What the page has captured of the screen. */
  var shared: MediaStream;
}

type Sound = [label: string, hertz: number, seconds?: number];

/** Gives the chat sounds, each a tone. */
async function addChatSounds(...sounds: Sound[]): Promise<void> {
  const { media, chat } = service.as(anna);
  // The files are stored side by side, and Promise.all below still hands them over in the order of
  // the arguments.
  const files = sounds.map(async ([label, hertz, seconds = 1]) => {
    const bytes = Buffer.from(tone(hertz, seconds).bytes);
    const described = { fileName: "tone.wav", mime: "audio/wav", audio: {} };
    return { ...(await storeFile(service, anna, bytes, described)), label };
  });
  const { soundpack } = await media.upsertSoundpack({
    title: "Bells",
    sounds: await Promise.all(files),
  });
  // Storing the pack doesn't tie it to the chat yet; this call does.
  await chat.updateChat({ chatId, soundpackId: soundpack?.id });
}

/** How many seconds of a tone come to a page from the others in the call, from its beginning on. */
const secondsHeard = (page: Page, hertz: number): Promise<number> =>
  page.evaluate(async (wanted) => {
    const context = new AudioContext();
    // Without smoothing each reading stands for itself. Otherwise earlier readings would linger
    // and a tone would seem to last longer than it does.
    const analyser = new AnalyserNode(context, { fftSize: 2048, smoothingTimeConstant: 0 });
    const known = new Set<MediaStreamTrack>();
    const bands = new Float32Array(analyser.frequencyBinCount);
    // The number of the frequency band that holds the tone. At 48000 samples a second a band is
    // about 23 Hz wide, so 700 Hz falls into band 30, 1100 into 47 and 1500 into 64, far enough
    // apart to tell the test's tones from each other.
    const band = Math.round((wanted * analyser.fftSize) / context.sampleRate);
    const isHeard = () => {
      // Looked through on every turn, because a track may join while the measuring goes on. A
      // track that is known already is skipped, or its sound would be added in twice.
      for (const { track } of [...peers].flatMap((peer) => peer.getReceivers())) {
        if (track.kind !== "audio" || known.has(track)) continue;
        known.add(track);
        context.createMediaStreamSource(new MediaStream([track])).connect(analyser);
      }
      analyser.getFloatFrequencyData(bands);
      // The neighbouring bands count too, since a tone rarely falls on the middle of one: for band
      // 30 these are 29 to 31. Silence reads as minus infinity and so stays below the limit.
      return Math.max(...bands.subarray(band - 1, band + 2)) > -40;
    };
    const startedAt = performance.now();
    let [first, last] = [0, 0];
    // Ends 1.5 seconds after the tone was last heard, or after 8 seconds at the latest. A shorter
    // pause doesn't end it, so a sound that is soon repeated gives a longer time and not two
    // separate ones.
    while (performance.now() - startedAt < 8000 && !(last && performance.now() - last > 1500)) {
      await new Promise((resolve) => setTimeout(resolve, 10));
      if (isHeard()) last = performance.now();
      // Takes the first moment that isn't zero and keeps it. A tone heard from 2000 to 2990 ms
      // gives 0.99 seconds; one that is never heard leaves both at zero and gives 0.
      first ||= last;
    }
    await context.close();
    return (last - first) / 1000;
  }, hertz);

async function enterAsGuest(browser: Browser): Promise<Page> {
  // A call must be running in the chat already, for its id is what allows guests in.
  const callId = (await service.as(anna).sync.getChatState({ chatId })).call?.id;
  await service.as(anna).call.updateCall({ callId, guestsAllowed: true });
  const extraGuestGrants = [CallGrant.USE_SOUNDS];
  const { invite } = await service.as(anna).invite.createCallLink({ chatId, extraGuestGrants });
  // Narrows the kind for the type checker, so that the secret can be read below.
  if (invite?.kind.case !== "callLink") throw new Error("no link");
  const page = await browser.newPage({ locale: "en-GB" });
  // Must be registered before the page opens, so that it is in place when the page loads.
  await page.addInitScript(watchPeers);
  await page.goto(`${service.url}call/${invite.kind.value.secret}`);
  await page.getByLabel("Your name").fill("Vera");
  await page.keyboard.press("Enter");
  return page;
}

test("a sound of the chat is heard once and whole, also from a guest and by one", async ({
  openBrowser,
}) => {
  const host = await openChatAs(await openBrowser(playsUnasked), service, anna, "Hikes");
  // The host's page is loaded already, so the script runs directly, but still before the call
  // starts.
  await host.evaluate(watchPeers);
  await host.getByRole("main").getByRole("button", { name: "Call" }).click();
  const guest = await enterAsGuest(await openBrowser(playsUnasked));
  await expect(host.getByText("Vera")).toBeVisible();
  // Guests hear of it though they don't have the chat.
  await addChatSounds(["🔔 Last call", 700], ["🌊 Horn", 1500]);
  for (const page of [host, guest]) {
    // Muted microphones keep their own noise out of the measurement, and the sounds have to get
    // through all the same.
    await control(page, "Mute").click();
    await control(page, "Soundboard").click();
  }
  // The waiting starts before the click, or the event could pass before anybody listens for it.
  const chooser = host.waitForEvent("filechooser");
  await host.getByRole("button", { name: "Add sound" }).click();
  const buffer = Buffer.from(tone(1100, 1).bytes);
  await (await chooser).setFiles({ name: "kettle.wav", mimeType: "audio/wav", buffer });
  await host.getByLabel("Name").fill("Kettle");
  await host.keyboard.press("Enter");
  for (const [from, to, name, hertz] of [
    [guest, host, "🔔 Last call", 700],
    [host, guest, "🌊 Horn", 1500],
    [host, guest, "Kettle", 1100],
  ] as const) {
    // Started before the click and awaited later, so that the beginning of the tone isn't missed.
    const heard = secondsHeard(to, hertz);
    await from.getByTitle(name).click();
    await expect(to.getByText(name)).toBeVisible();
    const seconds = await heard;
    // Each of these tones lasts one second. Less than 0.9 means that a part was cut off, and 1.5
    // or more that it was drawn out or played again.
    expect(seconds).toBeGreaterThan(0.9);
    expect(seconds).toBeLessThan(1.5);
  }
});

test("a stopped stream takes its own sound back, not one that plays beside it", async ({
  openBrowser,
}) => {
  const host = await openChatAs(await openBrowser(playsUnasked), service, anna, "Hikes");
  await host.evaluate(() => {
    // Bound to its object, because the browser refuses to run this method without it. The wrapper
    // keeps the stream the page gets, so that the test can look at its tracks later.
    const ask = navigator.mediaDevices.getDisplayMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getDisplayMedia = async (options) => {
      globalThis.shared = await ask(options);
      return shared;
    };
  });
  // A minute long, so that the sound is still playing when the stream has been stopped.
  await addChatSounds(["🌊 Horn", 1500, 60]);
  await host.getByRole("main").getByRole("button", { name: "Call" }).click();
  await control(host, "Soundboard").click();
  await host.getByTitle("🌊 Horn").click();
  await host.keyboard.press("Escape");
  await expect(host.getByText("Horn")).toBeVisible();
  await control(host, "Choose a screen or window").click();
  await control(host, "Stop stream").click();
  const states = () => host.evaluate(() => shared.getTracks().map(({ readyState }) => readyState));
  // Both tracks of the captured stream must have ended. Then the check below shows that the sound
  // beside it plays on.
  await expect.poll(states).toEqual(["ended", "ended"]);
  await expect(host.getByText("Horn")).toBeVisible();
});

/** Drops files of these types on the open settings. */
async function drop(page: Page, files: Record<string, string>): Promise<void> {
  // A plain array, which is passed into the page and made into bytes again there. All files get
  // the same half second of tone, so the picture differs from the others just by its name and
  // type.
  const bytes = [...tone(700, 0.5).bytes];
  const dataTransfer = await page.evaluateHandle(
    ([named, content]) => {
      const transfer = new DataTransfer();
      for (const [name, type] of Object.entries(named)) {
        transfer.items.add(new File([new Uint8Array(content), name], name, { type }));
      }
      return transfer;
    },
    [files, bytes] as const,
  );
  const place = page.getByRole("dialog", { name: "Chat settings" }).getByRole("list");
  // The same order as in a real drag: the place is told of the files above it before they fall.
  await place.dispatchEvent("dragover", { dataTransfer });
  await place.dispatchEvent("drop", { dataTransfer });
}

test("a chat's sounds are dropped, named, renamed and removed in quick clicks, for good", async ({
  browser,
}) => {
  const page = await openChatAs(browser, service, anna, "Hikes");
  await page.getByRole("button", { name: "Chat actions" }).click();
  await page.getByRole("menuitem", { name: /settings|manage/i }).click();
  // Hidden elements are included because the dialog for a name opens over the settings, which may
  // then be hidden from a search by role.
  const settings = page.getByRole("dialog", { name: "Chat settings", includeHidden: true });
  const openSounds = () => settings.getByRole("button", { name: "Soundboard" }).click();
  const sounds = settings.locator("[data-sound]");
  const name = async (title: string, text: string) => {
    const field = page.getByRole("dialog", { name: title }).getByLabel("Name");
    // Enter is sent to the focused element, so the field must have the focus before anything is
    // typed.
    await expect(field).toBeFocused();
    await field.fill(text);
    await page.keyboard.press("Enter");
    await expect(sounds.filter({ hasText: text })).toBeVisible();
  };
  await openSounds();
  const audio = "audio/wav";
  await drop(page, {
    "a.wav": audio,
    "b.wav": audio,
    "c.png": "image/png",
    "d.wav": audio,
    "e.wav": audio,
  });
  // Five files were dropped but four names are asked for: the picture is left out, and the dialogs
  // come one after another.
  for (const text of ["Bell", "Horn", "Drum", "Duck"]) await name("New sound", text);
  await sounds.getByText("Duck", { exact: true }).first().click();
  await name("Edit sound", "Goose");
  // The next one has moved under the pointer by the second half of a double click.
  await sounds.first().getByRole("button", { name: "Remove sound" }).dblclick();
  // Of Bell, Horn, Drum and Goose just the first is gone, though the button was clicked twice. The
  // list checks number and order, so it also shows that Goose kept the place of Duck.
  await expect(sounds).toHaveText([/Horn/, /Drum/, /Goose/]);
  // Both clicks happen in one go inside the page, so no answer from the service can come between
  // them.
  await sounds.evaluateAll((rows) => {
    for (const row of rows.slice(0, 2))
      row.querySelector<HTMLElement>('[aria-label="Remove sound"]')?.click();
  });
  await expect(sounds).toHaveText([/Goose/]);
  await page.reload();
  await openSounds();
  await expect(sounds).toHaveText([/Goose/]);
});
