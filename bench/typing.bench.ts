/*
 * Pastes a long text into the composer, then types into it while the page itself times each key
 * and gathers the times in a global that is read once at the end.
 */
import { test } from "@playwright/test";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { startTestService } from "../service/testing";
import { report } from "./report";

/* How long a letter takes from its key to the screen in a text of 10,000 characters. */

const LETTERS = 200;
/**
 * This is 56 characters long. repeat() drops the fraction of 10,000 / 56, so 178 copies make a
 * text of 9,968.
 */
const line = "Twenty lamps are in the van, the rope is still at home. ";

declare global {
  var keyTimes: number[];
}

test("typing", async ({ page }) => {
  const service = await startTestService({ pages: "dev" });
  const anna = await service.createUser({ name: "Anna", handle: "anna" });
  await service.as(anna).chat.createChat({ kind: ChatKind.GROUP, title: "Hikes" });
  await page.goto(new URL("dev/composer.html", service.url).href);
  await page.getByLabel("Email").fill(anna.email);
  await page.getByLabel("Password").fill(anna.password);
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Hikes" }).click();

  const input = page.getByTestId("composer-input");
  await input.evaluate(
    (field, text) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData("text/plain", text);
      // A dispatched paste inserts nothing by itself, so the field's own handler has to take the
      // text from clipboardData.
      field.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
      globalThis.keyTimes = [];
      field.addEventListener("keydown", ({ timeStamp }) => {
        requestAnimationFrame(() => {
          // Runs when the frame has been drawn.
          const { port1, port2 } = new MessageChannel();
          // timeStamp and performance.now() count from the same origin, so one can be subtracted
          // from the other.
          port1.onmessage = () => keyTimes.push(performance.now() - timeStamp);
          port2.postMessage(null);
        });
      });
    },
    line.repeat(10_000 / line.length),
  );
  // The phrase has 19 characters and 200 / 19 is cut to 10, so 190 keys are pressed, 50 ms apart.
  await page.keyboard.type("a letter at a time ".repeat(LETTERS / 19), { delay: 50 });
  report("a key to the screen in 10,000 characters", "ms", await page.evaluate(() => keyTimes));
  await service.stop();
});
