import { expect } from "@playwright/test";
import { openChatAs } from "./testing/app-page";
import { playsUnasked, test } from "./testing/callers";
import { meetInHikes } from "./testing/hikes";

const bytesPerSecond = 25_000;

test("over a narrow line the statistics say what holds the picture back", async ({
  openBrowser,
}) => {
  test.setTimeout(120_000);
  const { service, anna } = await meetInHikes({ owner: "anna" });
  const page = await openChatAs(await openBrowser(playsUnasked), service, anna, "Hikes");
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Network.enable");
  const narrowTo = (uploadThroughput: number) =>
    devTools.send("Network.emulateNetworkConditions", {
      ...{ offline: false, latency: 0, downloadThroughput: -1, uploadThroughput },
      packetQueueLength: 30,
    });
  // Only connections that begin under a limit know of one.
  await narrowTo(1_000_000);
  await page.getByRole("main").getByRole("button", { name: "Call" }).click();
  const call = page.getByRole("region", { name: "Hikes" });
  await call.getByRole("button", { name: "Camera", exact: true }).click();
  // One's own tile has no menu before there is something to choose.
  await expect(async () => {
    await call.getByText("Anna").click({ button: "right" });
    const entry = page.getByRole("menuitemcheckbox", { name: "Statistics" });
    await entry.waitFor({ timeout: 1000 });
    // A press that a slow page answers late counts all the same: a second one would take it back.
    await entry.click({ timeout: 30_000 });
  }).toPass();
  const statistics = call.getByRole("region", { name: "Statistics" });
  await expect(statistics).toContainText(/Camera.*Bitrate\d+ kbps/);
  await narrowTo(bytesPerSecond);
  await expect(statistics).toContainText("Limited bybandwidth", { timeout: 60_000 });
  await expect(statistics).toContainText("Poor", { timeout: 30_000 });
  await service.stop();
});
