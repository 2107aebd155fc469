/*
 * Tries the editors for photos, recordings, polls, send times and videos on a development page,
 * and judges them by what they hand back. One service serves the page for the whole run, and each
 * test opens it in a new browser context. Pictures are made and decoded outside the browser, so
 * colours at chosen places show which changes were applied and in which order. For recordings,
 * `watchDevices` wraps the browser's device access and counts tracks, which shows whether
 * microphone and camera were released. It has to be called after the page has loaded and before
 * anything is recorded.
 */
import { type Browser, expect, type Page } from "@playwright/test";
import sharp from "sharp";
import { startTestService, type TestService } from "../service/testing";
import { test } from "./testing/test";

let service: TestService;

// Once is enough here: the tests take nothing but the page's address from the service, so they
// leave nothing behind in it for each other.
test.beforeAll(async () => {
  service = await startTestService({ pages: "dev" });
});
test.afterAll(() => service.stop());

async function openEditors(browser: Browser): Promise<Page> {
  // The locale fixes how dates are written, and the scheduling test looks for buttons by such
  // texts, like "9 March at 15:05".
  const context = await browser.newContext({
    locale: "en-GB",
    reducedMotion: "reduce",
    viewport: { width: 1280, height: 900 },
  });
  const page = await context.newPage();
  await page.goto(new URL("dev/editors.html", service.url).href);
  return page;
}

/**
 * Exact, because names contain one another: "Schedule" would also find "Schedule — 9 March at
 * 15:05".
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

type Colour = "red" | "blue" | "green";

/** A picture whose left half is red and whose right half is blue. */
const twoHalves = async (width: number, height: number) => ({
  name: "halves.png",
  mimeType: "image/png",
  buffer: await sharp({ create: { width, height, channels: 3, background: "red" } })
    .composite([
      {
        input: {
          create: { width: width / 2, height, channels: 3 as const, background: "blue" },
        },
        left: width / 2,
        top: 0,
      },
    ])
    .png()
    .toBuffer(),
});

/** What the editor handed back. */
async function savedPicture(page: Page, name: string) {
  const image = page.getByRole("img", { name, exact: true });
  // Fetched inside the page, where the picture's address is valid. The bytes travel as a plain
  // array of numbers, since `evaluate` can return only values that can be serialised.
  const bytes = await image.evaluate(async (element) => {
    const answer = await fetch((element as HTMLImageElement).src);
    return [...new Uint8Array(await answer.arrayBuffer())];
  });
  const { data, info } = await sharp(Buffer.from(bytes))
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  /** The strongest colour at a place, counted in parts of the sides. */
  const colourAt = (x: number, y: number): Colour => {
    // Three bytes per pixel, which holds because the alpha channel was removed. In a picture 400
    // wide and high, (0.5, 0.25) is row 100, column 200, and so byte 3 * (100 * 400 + 200) =
    // 120600. Both parts must stay below 1, or the place falls outside its row or the picture.
    const at = 3 * (Math.floor(y * info.height) * info.width + Math.floor(x * info.width));
    const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3);
    const most = Math.max(red, green, blue);
    // The strongest channel decides, so a mixed shade counts too: the pen's #34c759 is 52, 199, 89
    // and gives "green". In a tie red goes before green, and green before blue.
    return most === red ? "red" : most === green ? "green" : "blue";
  };
  return { size: [info.width, info.height], colourAt };
}

/** Draws a line between two places of the picture, counted in parts of its sides. */
async function draw(page: Page, from: [number, number], to: [number, number]) {
  // The layer covers the whole photo and not just the crop frame, so places are counted in parts
  // of the uncropped picture.
  const box = await page.locator('[data-slot="draw-layer"]').boundingBox();
  if (!box) throw new Error("nothing to draw on");
  const place = ([x, y]: [number, number]) =>
    [box.x + x * box.width, box.y + y * box.height] as const;
  await page.mouse.move(...place(from));
  await page.mouse.down();
  // Steps in between send several move events, as a hand would, instead of one jump to the end.
  await page.mouse.move(...place(to), { steps: 3 });
  await page.mouse.up();
}

test("a photo is mirrored, turned, drawn on and cropped, in this order", async ({ browser }) => {
  const page = await openEditors(browser);
  await page.getByLabel("Edit a photo").setInputFiles(await twoHalves(800, 400));
  // Each step builds on the one before. Mirroring 800 by 400 puts blue on the left, the turn makes
  // it 400 by 800 with blue on top, and the square frame keeps rows 200 to 600. Turning before
  // mirroring would leave red on top.
  await button(page, "Flip").click();
  await button(page, "Rotate 90°").click();
  await button(page, "1:1").click();
  await button(page, "Draw").click();
  await button(page, "#34c759").click();
  await page.getByRole("slider", { name: "Draw" }).press("End");
  // Across the upper edge of the frame, which begins at a quarter of the height.
  await draw(page, [0.5, 0.1], [0.5, 0.4]);
  await button(page, "Done").click();
  const { size, colourAt } = await savedPicture(page, "halves.png");
  expect(size).toEqual([400, 400]);
  // Blue came to the left and from there to the top; the line ends above the middle.
  expect([colourAt(0.2, 0.4), colourAt(0.2, 0.6)]).toEqual(["blue", "red"]);
  // The line runs from row 80 to row 320 of the turned photo. The crop begins at row 200, so the
  // line ends at 120 of 400, or 0.3: 0.05 and 0.25 are green, and 0.45 shows the blue beneath.
  expect([colourAt(0.5, 0.05), colourAt(0.5, 0.25), colourAt(0.5, 0.45)]).toEqual([
    "green",
    "green",
    "blue",
  ]);
});

test("the last 25 strokes can be taken back, and turning the photo drops the drawing", async ({
  browser,
}) => {
  const page = await openEditors(browser);
  const drawLines = async (count: number) => {
    await page.getByLabel("Edit a photo").setInputFiles(await twoHalves(400, 400));
    await button(page, "Draw").click();
    await button(page, "#34c759").click();
    for (let line = 0; line < count; line++) {
      // 26 lines reach from 0.02 to 0.945, so all lie inside the picture, almost 15 pixels apart
      // at a width of 400.
      const x = 0.02 + line * 0.037;
      await draw(page, [x, 0.1], [x, 0.9]);
    }
  };
  await drawLines(26);
  // The eraser's stroke is one of the 25.
  await button(page, "Eraser").click();
  await draw(page, [0, 0.5], [0.3, 0.5]);
  // There are 27 strokes, but only the last 25 can be undone: the eraser's and 24 lines. The first
  // two lines stay. The two clicks too many also need the button to remain enabled, because
  // Playwright waits for that before it clicks.
  for (let step = 0; step < 27; step++) await button(page, "Undo").click();
  await button(page, "Done").click();
  const kept = await savedPicture(page, "halves.png");
  // The eraser crossed all three places, so green at the first two shows that its stroke was taken
  // back as well.
  expect([0.02, 0.057, 0.094].map((x) => kept.colourAt(x, 0.5))).toEqual(["green", "green", "red"]);

  await drawLines(1);
  await button(page, "Crop").click();
  await page.getByRole("slider").press("ArrowRight");
  await button(page, "Flip").click();
  await button(page, "Done").click();
  // A picture of the same name is left from the first round. Without this wait the old result
  // could be read.
  await expect(page.getByRole("dialog")).toBeHidden();
  const turned = await savedPicture(page, "halves.png");
  // Both edges are checked because a line kept by mistake could be at 0.02, where it was drawn, or
  // at 0.98, if it was mirrored along.
  expect([turned.colourAt(0.02, 0.5), turned.colourAt(0.98, 0.5)]).toEqual(["blue", "red"]);
});

/** Remembers what the page takes from microphone and camera, and can keep it waiting for them. */
async function watchDevices(page: Page) {
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    // Bound to its object, since the browser's own function fails when called without it.
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    const watched = { tracks: [] as MediaStreamTrack[], delayMs: 0 };
    // Kept on `window` because each later `evaluate` runs as a separate function and can share
    // nothing else with this one. A reload would drop both the record and the wrapper.
    Object.assign(window, { watched });
    mediaDevices.getUserMedia = async (wanted) => {
      // The delay is read at each call, so a test can change it between recordings.
      await new Promise((resolve) => setTimeout(resolve, watched.delayMs));
      const stream = await open(wanted);
      watched.tracks.push(...stream.getTracks());
      return stream;
    };
  });
  type Watched = { watched: { tracks: MediaStreamTrack[]; delayMs: number } };
  return {
    delay: (ms: number) =>
      page.evaluate((delayMs) => {
        (window as unknown as Watched).watched.delayMs = delayMs;
      }, ms),
    /** How many tracks were opened, and how many of them still run. */
    tracks: () =>
      page.evaluate(() => {
        const { tracks } = (window as unknown as Watched).watched;
        return [tracks.length, tracks.filter((track) => track.readyState === "live").length];
      }),
  };
}

/** Holds the record button down while something else happens. */
async function hold(page: Page, name: string, meanwhile: () => Promise<unknown>) {
  await button(page, name).hover();
  // Press and release are sent apart, so the button stays down until `meanwhile` is done.
  await page.mouse.down();
  await meanwhile();
  await page.mouse.up();
}

const microphone = "Record a voice message";
const camera = "Record a video message";

test("a voice message stays with its chat, plays from everywhere and frees the microphone", async ({
  browser,
}) => {
  const page = await openEditors(browser);
  const devices = await watchDevices(page);
  // With the keyboard there is nothing to hold: Enter starts the recording and it goes on by
  // itself.
  await button(page, microphone).press("Enter");
  await expect(page.getByRole("timer")).toHaveText(/0:02/);
  await button(page, "Chat two").click();
  // Chat two must offer a fresh start, while the recording waits in chat one, where its wave is
  // found below.
  await expect(button(page, microphone)).toBeVisible();
  await button(page, "Chat one").click();

  // Nobody has played the file yet: the browser doesn't know how long it is.
  const wave = page.getByRole("slider", { name: "Voice message" });
  const { width = 0 } = (await wave.boundingBox()) ?? {};
  await wave.click({ position: { x: width / 2, y: 10 } });
  await expect(wave).toHaveAttribute("aria-valuenow", "50");
  await button(page, "Play").click();
  // More than 55 shows that playback went on from the chosen middle. The wave then returns to 0
  // when the end is reached.
  await expect
    .poll(async () => Number(await wave.getAttribute("aria-valuenow")))
    .toBeGreaterThan(55);
  await expect(wave).toHaveAttribute("aria-valuenow", "0");
  expect(await devices.tracks()).toEqual([1, 0]);

  await button(page, "Record again").click();
  await button(page, "Cancel").click();
  await expect(button(page, microphone)).toBeVisible();
  expect(await devices.tracks()).toEqual([2, 0]);
  // Lifted before the microphone answers.
  await devices.delay(2000);
  await hold(page, microphone, () => page.waitForTimeout(400));
  // Polled, because the third track arrives only after the two seconds, long after the button was
  // released, and must then be stopped at once.
  await expect.poll(devices.tracks).toEqual([3, 0]);
  await expect(button(page, microphone)).toBeVisible();
});

test("a video note ends with the press, after a minute or with Escape", async ({ browser }) => {
  const page = await openEditors(browser);
  await page.clock.install();
  const devices = await watchDevices(page);
  const recorder = page.getByRole("dialog", { name: camera });
  // A short click records nothing but changes the button from microphone to camera, and the count
  // of tracks below confirms that no device was opened for it.
  await button(page, microphone).click();

  await devices.delay(2000);
  await hold(page, camera, () => expect(recorder).toBeVisible());
  await expect(recorder).toBeHidden();
  // A video note takes two tracks, sound and picture. They come after the recorder has closed, and
  // still have to be stopped.
  await expect.poll(devices.tracks).toEqual([2, 0]);
  await devices.delay(0);

  await button(page, camera).press("Enter");
  await expect(recorder.getByRole("timer")).toHaveText(/0:0[1-9]/);
  await page.keyboard.press("Escape");
  await expect(recorder).toBeHidden();
  await expect(page.locator("video")).toHaveCount(0);

  await hold(page, camera, () => expect(recorder.getByRole("timer")).toHaveText(/0:0[2-9]/));
  const note = page.getByLabel(/^video.webm, \d+ s$/);
  // The width is 0 until the browser has read the file's metadata, so it is polled.
  await expect.poll(() => note.evaluate((video: HTMLVideoElement) => video.videoWidth)).toBe(384);

  await button(page, camera).press("Enter");
  await expect(recorder.getByRole("timer")).toHaveText(/0:0[1-9]/);
  // The installed clock can jump, so nobody waits a minute. The timer already shows at least one
  // second, so 60 more pass the limit, and the note's length begins with a 6.
  await page.clock.fastForward(60_000);
  await expect(recorder).toBeHidden();
  await expect(page.getByLabel(/^video.webm, 6\d s$/)).toBeVisible();
  // Four recordings with two tracks each, the cancelled ones included.
  expect(await devices.tracks()).toEqual([8, 0]);
});

test("a poll leaves blank rows out, says what is missing and begins anew", async ({ browser }) => {
  const page = await openEditors(browser);
  const dialog = page.getByRole("dialog");
  // Exact, so that "Option 1" would not also find an "Option 10".
  const field = (name: string) => dialog.getByRole("textbox", { name, exact: true });
  await button(page, "Poll").click();
  await expect(field("Question")).toBeFocused();
  await page.keyboard.insertText("?".repeat(300));
  await expect(dialog.getByText("255/255")).toBeVisible();
  await field("Option 1").fill("A");
  await expect(dialog.getByRole("alert")).toBeHidden();
  await field("Question").fill("  ");
  await dialog.getByRole("button", { name: "Create" }).click();
  // The question holds only blanks, which count as nothing, and "A" is a single option, so both
  // complaints appear, in this order.
  await expect(dialog.getByRole("alert")).toHaveText([
    "Enter a question",
    "Add at least two options",
  ]);

  await field("Question").fill(" When? ");
  // Enter leads from row to row, and a new one waits behind the last.
  await field("Option 2").press("Enter");
  // Filling moves the focus back to the second row, so the Enter presses below lead to rows three
  // and four, for "B" and "C". The text here is blanked afterwards to leave a gap in the middle.
  await field("Option 2").fill("later blank");
  for (const text of ["B", "C"]) {
    await page.keyboard.press("Enter");
    await page.keyboard.type(text);
  }
  await field("Option 2").fill(" ");
  await expect(dialog.getByRole("alert")).toBeHidden();
  await dialog.getByRole("switch", { name: /Multiple/ }).click();
  await dialog.getByRole("button", { name: "Create" }).click();
  // Compared as text, so the order of the keys counts. The question has lost its outer blanks and
  // the empty second row is gone.
  await expect(page.getByRole("status")).toHaveText(
    JSON.stringify({
      question: "When?",
      options: ["A", "B", "C"],
      anonymous: true,
      multiple: true,
    }),
  );
  await button(page, "Poll").click();
  await expect(field("Question")).toHaveValue("");
  // The question and two options: the rows added for the last poll must not come back.
  await expect(dialog.getByRole("textbox")).toHaveCount(3);
  await expect(dialog.getByRole("switch", { name: /Multiple/ })).not.toBeChecked();
});

test("only a moment that is still to come can be chosen", async ({ browser }) => {
  const page = await openEditors(browser);
  // Months count from 0, so this is 9 March 2027, 14:02:30. The time stands still, which keeps the
  // expected texts exact.
  await page.clock.setFixedTime(new Date(2027, 2, 9, 14, 2, 30));
  const dialog = page.getByRole("dialog", { name: "Schedule message" });
  const choose = async (list: string, value: string) => {
    await dialog.getByRole("combobox", { name: list }).click();
    await page.getByRole("option", { name: value, exact: true }).click();
  };
  await button(page, "Schedule").click();
  await expect(button(page, "In an hour")).toHaveAttribute("aria-pressed", "true");
  // An hour later is 15:02:30, which is offered as 15:05.
  await expect(button(page, "Schedule — 9 March at 15:05")).toBeEnabled();
  await choose("hour", "14");
  await choose("minute", "00");
  // 14:00 has passed by two and a half minutes. The button then names no moment, which is why its
  // plain name finds it.
  await expect(dialog.getByRole("button", { name: "Schedule", exact: true })).toBeDisabled();
  await expect(dialog.getByRole("button", { name: / 8(th)? March/ })).toBeDisabled();

  await button(page, "Tomorrow morning").click();
  // Only the minute is changed, so the 9 in 09:10 comes from the shortcut.
  await choose("minute", "10");
  await button(page, "Schedule — 10 March at 09:10").click();
  await expect(dialog).toBeHidden();
  // The browser context sets no time zone, so the page and this test read the local time alike.
  await expect(page.getByRole("status")).toHaveText(new Date(2027, 2, 10, 9, 10).toISOString());
});

/** What microphone and camera give within two seconds, as a file. */
const recordClip = async (page: Page) => ({
  name: "clip.webm",
  mimeType: "video/webm",
  buffer: Buffer.from(
    await page.evaluate(async () => {
      const video = { width: 320, height: 240 };
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video });
      const recorder = new MediaRecorder(stream, { mimeType: "video/webm" });
      // The handler is in place before recording starts. `start` gets no interval, so the data
      // comes in one piece after `stop`.
      const recorded = new Promise<Blob>((resolve) => {
        recorder.ondataavailable = ({ data }) => resolve(data);
      });
      recorder.start();
      await new Promise((resolve) => setTimeout(resolve, 2000));
      recorder.stop();
      return [...new Uint8Array(await (await recorded).arrayBuffer())];
    }),
  ),
});

test("a video is cut and muted, and left alone when nothing was changed", async ({ browser }) => {
  const page = await openEditors(browser);
  const clip = await recordClip(page);
  const dialog = page.getByRole("dialog");
  const result = page.locator('[aria-label^="clip."]');
  // Reads the number before " s" at the end of the label, and gives NaN if there is none.
  const seconds = async () =>
    Number(/ (\S+) s$/.exec((await result.getAttribute("aria-label")) ?? "")?.[1]);
  /** Whether the result has sound: an MP4 names the kind of each of its tracks. */
  const hasSound = () =>
    result.evaluate(async (video: HTMLVideoElement) =>
      (await (await fetch(video.src)).text()).includes("soun"),
    );
  const edit = async (change: () => Promise<void>) => {
    await page.getByLabel("Edit a video").setInputFiles(clip);
    // The button is enabled only when the video is ready to be edited, so changes made earlier
    // could be lost.
    await expect(button(page, "Done")).toBeEnabled();
    await change();
    await button(page, "Done").click();
    await expect(dialog).toBeHidden();
  };
  await edit(async () => {});
  // With nothing changed the WebM comes back as it was. Any change below yields an MP4 instead.
  await expect(result).toHaveAccessibleName(/^clip.webm/);
  const whole = await seconds();

  await edit(async () => {
    const start = dialog.getByRole("slider", { name: "≥" });
    for (let step = 0; step < 9; step++) await start.press("ArrowRight");
  });
  await expect(result).toHaveAccessibleName(/^clip.mp4/);
  // Nine presses move the start by 0.1 s each. With precision 0 the length may differ by less than
  // half a second.
  expect(await seconds()).toBeCloseTo(whole - 0.9, 0);
  expect(await seconds()).toBeLessThan(whole);
  expect(await hasSound()).toBe(true);

  await edit(() => button(page, "Mute").click());
  // The file is chosen anew for each edit, so the earlier cut must not carry over and the full
  // length is back.
  expect(await seconds()).toBe(whole);
  expect(await hasSound()).toBe(false);
});
