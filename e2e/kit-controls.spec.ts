/*
 * Tries out a page of interface controls in the browser: accessibility, width, keyboard and
 * pointer use, loading buttons and the picture editor. One service with development pages is
 * started for the tests and stopped at the end, while each test gets its own page with empty
 * storage. A test opens the page through one helper, which can set stored preferences beforehand,
 * and then looks for controls within a named section. Pictures for the editor are drawn in the
 * browser with four coloured quarters, so that turning and mirroring can be read from the corners
 * of the result.
 */
import { AxeBuilder } from "@axe-core/playwright";
import { expect, type Locator, type Page, test } from "@playwright/test";
import { startTestService, type TestService } from "../service/testing";

let service: TestService;

// The page's endless animations would slow every step down.
test.use({ contextOptions: { reducedMotion: "reduce" } });
test.beforeAll(async () => {
  service = await startTestService({ pages: "dev" });
});
test.afterAll(() => service.stop());

/**
 * The values are stored by a script that runs before the page's own ones, so a theme or language
 * is already in place when the page first reads it. Setting them after loading would be too late
 * for that.
 */
async function openKit(page: Page, stored: Record<string, string> = {}) {
  await page.addInitScript((values) => {
    for (const [key, value] of Object.entries(values)) localStorage.setItem(key, value);
  }, stored);
  await page.goto(new URL("dev/kit.html", service.url).href);
  await expect(page.locator("#controls")).toBeVisible();
}

const section = (page: Page, name: string) => page.getByRole("region", { name, exact: true });

/**
 * Returns the rule and the start of the markup of each serious or critical finding as text.
 * Compared with an empty list, a failure thus prints what is wrong and where. Findings of lower
 * impact are left out.
 */
async function graveFaults(page: Page, part: string): Promise<string[]> {
  const { violations } = await new AxeBuilder({ page }).include(part).analyze();
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 200)).join(", ")}`);
}

// One dark and one light theme: that every theme's colours read well is a matter of the tokens.
for (const theme of ["ulmera", "solarized-light"]) {
  test(`nothing is in the way of assistive technology: ${theme}`, async ({ page }) => {
    await openKit(page, { "ulmera-theme": theme });
    expect(await graveFaults(page, "#controls")).toEqual([]);
    await choosePicture(page, section(page, "Crop editor").locator("input"));
    // The analysis looks at the page once, so the dialog has to be visible before it starts.
    await expect(page.getByRole("dialog")).toBeVisible();
    expect(await graveFaults(page, "[role=dialog]")).toEqual([]);
  });
}

test("no text size or language makes the page wider than a phone", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 800 });
  for (const language of ["ru", "en"]) {
    for (const scale of ["0.85", "1", "1.3"]) {
      await openKit(page, { "ulmera:language": language, "ulmera:text-scale": scale });
      // The scroll width is at least the width of the window and grows with anything that sticks
      // out. Exactly 390 therefore means that nothing does.
      const width = await page.evaluate(() => document.documentElement.scrollWidth);
      expect(width, `${language} ${scale}`).toBe(390);
    }
  }
});

test("the keyboard reaches every control and shows where it is", async ({ page }) => {
  await openKit(page);
  const reached = new Set<string>();
  const hidden: string[] = [];
  await page.locator("#controls button").first().focus();
  // The limit ends the loop even if the focus never leaves the controls.
  for (let step = 0; step < 200; step++) {
    await page.keyboard.press("Tab");
    const place = await page.evaluate(() => {
      const element = document.activeElement as HTMLElement;
      // Null means that Tab has moved on beyond the controls, which ends the walk.
      if (!element.closest("#controls")) return null;
      // The ring is recognised by its box shadow: any shadow on the element or its parent counts
      // as shown, and "none" on both counts as hidden.
      const ring = (node: Element | null) => node && getComputedStyle(node).boxShadow;
      // The focus ring may lie on the frame around a field.
      const isShown = [element, element.parentElement].some((node) => ring(node) !== "none");
      // Elements without a slot are noted by their tag name, which is in capitals in HTML. The
      // lower-case names expected below must therefore come from the slot attribute.
      return { slot: element.dataset.slot ?? element.tagName, isShown };
    });
    if (!place) break;
    reached.add(place.slot);
    if (!place.isShown) hidden.push(place.slot);
  }
  expect(hidden).toEqual([]);
  for (const slot of [
    "input",
    "textarea",
    "native-select",
    "select-trigger",
    "checkbox",
    "switch",
  ]) {
    expect(reached, slot).toContain(slot);
  }
  for (const slot of ["slider-thumb", "radio-group-item", "toggle-group-item", "avatar-picker"]) {
    expect(reached, slot).toContain(slot);
  }
});

test("a finger beside a box or a switch still hits it", async ({ page }) => {
  await openKit(page);
  for (const slot of ["checkbox", "switch"]) {
    const control = page
      .locator(`#controls [data-slot=${slot}][data-state=unchecked]:enabled`)
      .first();
    // The locator asks for an unchecked control, so after the click it would find a different one.
    // The handle stays with the element that was clicked.
    const handle = await control.elementHandle();
    await control.scrollIntoViewIfNeeded();
    // The box is measured relative to the window, so scrolling has to come first.
    const box = await control.boundingBox();
    if (!handle || !box) throw new Error(`${slot} isn't shown`);
    // Clicks outside the visible box: for one at 100, 200 with a height of 20, the click lands at
    // 90, 226.
    await page.mouse.click(box.x - 10, box.y + box.height + 6);
    expect(await handle.getAttribute("data-state"), slot).toBe("checked");
  }
});

test("fields are large enough on a phone that it doesn't zoom", async ({ page }) => {
  await openKit(page);
  // Collects the distinct font sizes of the text fields at a given width. File inputs, checkboxes,
  // radio buttons and hidden selects are left out, as nobody types into them.
  const sizeAt = async (width: number) => {
    await page.setViewportSize({ width, height: 800 });
    return page
      .locator(
        "#controls :is(input:not([type=file], [type=checkbox], [type=radio]), textarea, select:not([aria-hidden]))",
      )
      .evaluateAll((fields) => [
        ...new Set(fields.map((field) => getComputedStyle(field).fontSize)),
      ]);
  };
  // Safari on a phone zooms in on a focused field whose text is smaller than 16 pixels. The
  // smaller size may therefore begin at a width of 768, but not one pixel earlier.
  expect(await sizeAt(767)).toEqual(["16px"]);
  expect(await sizeAt(768)).toContain("14px");
});

test("a list of values is chosen from by keyboard", async ({ page }) => {
  await openKit(page);
  const trigger = section(page, "Select").getByRole("combobox").first();
  await trigger.focus();
  await page.keyboard.press("Enter");
  // The focus moves a moment after the list opens, and after each key.
  await expect(page.getByRole("option", { name: "Lantern launch" })).toBeFocused();
  await page.keyboard.press("ArrowDown");
  await expect(page.getByRole("option", { name: "Studio North" })).toBeFocused();
  await page.keyboard.press("Enter");
  await expect(trigger).toHaveText("Studio North");
  // Choosing closes the list and gives the focus back, so the keyboard user goes on from the same
  // place.
  await expect(trigger).toBeFocused();
});

test("a button that loads keeps the focus and answers no press", async ({ page }) => {
  await openKit(page);
  const sent = await section(page, "Buttons")
    .locator("[aria-busy]")
    .first()
    .evaluate((button) => {
      const form = document.createElement("form");
      let submissions = 0;
      // Without this, a submission would load another page and take the counter with it.
      form.addEventListener("submit", (event) => {
        event.preventDefault();
        submissions++;
      });
      // The form has to take its place beside the button first; once the button is inside, it
      // can't be used to place the form. Moving an element also costs it the focus, so it is
      // focused afterwards.
      button.before(form);
      form.append(button);
      (button as HTMLButtonElement).type = "submit";
      (button as HTMLButtonElement).focus();
      (button as HTMLButtonElement).click();
      return { submissions, hasFocus: document.activeElement === button };
    });
  // A button that is truly disabled would send nothing either, but it couldn't take the focus.
  // Both values together rule that out.
  expect(sent).toEqual({ submissions: 0, hasFocus: true });
});

test("a button that loads is as wide as before, with and without an icon", async ({ page }) => {
  await openKit(page);
  const width = (selector: string, label: string) =>
    section(page, "Buttons")
      .locator(`button[data-size=default]${selector}`)
      .filter({ hasText: label })
      .first()
      .evaluate((button) => button.getBoundingClientRect().width);
  const atRest = ":not([aria-busy])";
  // Both widths belong to the same label, so any difference comes from the loading state.
  expect(await width("[aria-busy]", "Send invite")).toBe(await width(atRest, "Send invite"));
  expect(await width("[aria-busy]", "Join call")).toBe(
    await width(`${atRest}:has(svg)`, "Join call"),
  );
});

/** A picture of 400 × 300 whose quarters are red, green, blue and white, from the top left on. */
const quarters = (page: Page, type: string) =>
  page.evaluate(async (mime) => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 400, height: 300 });
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    // The index gives the place: blue has index 2 and starts at 0, 150. The name "lime" stands for
    // pure green, 0, 255, 0, while "green" would be darker and fail the comparison of pixels.
    ["red", "lime", "blue", "white"].forEach((colour, index) => {
      context.fillStyle = colour;
      context.fillRect((index % 2) * 200, index < 2 ? 0 : 150, 200, 150);
    });
    // The picture leaves the page as text, so the part after the comma, the Base64 data, is handed
    // over and decoded by the test.
    return canvas.toDataURL(mime).split(",")[1] as string;
  }, type);

/**
 * The file name stays the same whatever the type, so a JPEG also arrives under a name that ends in
 * PNG.
 */
async function choosePicture(page: Page, input: Locator, mimeType = "image/png") {
  const buffer = Buffer.from(await quarters(page, mimeType), "base64");
  await input.setInputFiles({ name: "quarters.PNG", mimeType, buffer });
}

test("a picture is turned, mirrored and cropped at its full resolution", async ({ page }) => {
  await openKit(page);
  const crop = section(page, "Crop editor");
  await choosePicture(page, crop.locator("input"));
  const editor = page.getByRole("dialog");
  await editor.getByRole("button", { name: "Rotate 90°" }).click();
  await editor.getByRole("button", { name: "Flip" }).click();
  await editor.getByRole("button", { name: "1:1" }).click();
  await editor.getByRole("button", { name: "Done" }).click();
  const result = crop.getByRole("img", { name: "quarters.PNG" });
  await expect(result).toBeVisible();
  const pixels = await result.evaluate(async (image: HTMLImageElement) => {
    // Drawing needs a decoded picture, and the natural size is that of the file, not that of its
    // display on the page.
    await image.decode();
    const [width, height] = [image.naturalWidth, image.naturalHeight];
    const canvas = Object.assign(document.createElement("canvas"), { width, height });
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    context.drawImage(image, 0, 0);
    const corner = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)];
    // Samples lie five pixels inside the edges, at 5 and 294 for a width of 300, clear of blending
    // at the border. They are read by rows: top left, top right, bottom left, bottom right.
    const ends = [5, width - 6];
    return { width, height, corners: ends.flatMap((y) => ends.map((x) => corner(x, y))) };
  });
  // Mirrored first, then turned clockwise.
  const [red, green, blue, white] = [
    [255, 0, 0],
    [0, 255, 0],
    [0, 0, 255],
    [255, 255, 255],
  ];
  // Mirroring gives green, red over white, blue; the clockwise turn makes that white, green over
  // blue, red. The other order would end in red, blue over green, white. Turned, the picture is
  // 300 × 400, and the square cut from it keeps the full 300.
  expect(pixels).toEqual({ width: 300, height: 300, corners: [white, green, blue, red] });
});

test("a new avatar is framed and stored; Escape and Back keep the old one", async ({ page }) => {
  await openKit(page);
  const people = section(page, "People and chats");
  const picker = people.getByRole("button", { name: "Change photo" }).first();
  const input = people.locator("input").first();
  const editor = page.getByRole("dialog");

  // Sends a made-up drop event with a file. The content is the same picture both times and the
  // type alone differs, so it is the type that decides whether the editor opens.
  const drop = (type: string) =>
    picker.evaluate((element, mime) => {
      const dataTransfer = new DataTransfer();
      const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
      dataTransfer.items.add(new File([svg], "dropped", { type: mime }));
      element.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
    }, type);
  await drop("text/plain");
  await expect(editor).toBeHidden();
  await drop("image/svg+xml");
  await expect(editor).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(editor).toBeHidden();

  // Gives the picker the focus beforehand, so that its return after closing the editor can be
  // checked.
  await picker.focus();
  await choosePicture(page, input);
  await expect(editor).toBeVisible();
  await page.goBack();
  await expect(editor).toBeHidden();
  await expect(picker).toBeFocused();
  // The input is emptied after cancelling. A browser reports no change when the same file is
  // chosen again, so a kept value would block a second try.
  expect(await input.inputValue()).toBe("");

  await choosePicture(page, input, "image/jpeg");
  await editor.getByRole("button", { name: "Done" }).click();
  // The largest square in a picture of 400 × 300 is 300 × 300, and the JPEG type is kept.
  await expect(page.locator("body")).toHaveAttribute("data-uploaded", /^image\/jpeg 300 × 300$/);
  await expect(picker).toBeEnabled();
});

test("in a sheet on a phone, a list and the crop editor lie above the sheet", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 800 });
  await openKit(page);
  const opener = page.getByRole("button", { name: "New group" });
  await opener.click();
  const sheet = page.getByRole("dialog", { name: "New group" });
  await sheet.getByLabel("Where").click();
  // Playwright clicks only where the element itself would receive the press, so a list lying under
  // the sheet would fail here.
  await page.getByRole("option", { name: "Studio North" }).click();
  await expect(sheet.getByLabel("Where")).toHaveText("Studio North");

  await choosePicture(page, sheet.locator("input[type=file]"));
  const editor = page.getByRole("dialog", { name: "Crop" });
  await editor.getByRole("button", { name: "Flip" }).click();
  // Escape closes the topmost layer alone: the editor goes and the sheet stays.
  await page.keyboard.press("Escape");
  await expect(editor).toBeHidden();
  await expect(sheet).toBeVisible();
  await choosePicture(page, sheet.locator("input[type=file]"));
  await expect(editor).toBeVisible();
  // Each step back likewise takes away one layer, first the editor and then the sheet.
  await page.goBack();
  await expect(editor).toBeHidden();
  await expect(sheet).toBeVisible();
  await page.goBack();
  await expect(sheet).toBeHidden();
});
