// Firefox and WebKit as distributions have them, which Playwright can't drive. Each begins anew, in English.
// Elements are named by XPath, which both drivers know.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import puppeteer from "puppeteer-core";
import { Builder, By, Key } from "selenium-webdriver";
import { findOnPath } from "./chromium.mjs";

const size = { width: 1280, height: 800 };
const patienceMs = 60_000;

/**
 * A page with the hands of somebody who uses it. `read` answers what a function returns in the page.
 * @typedef {{
 *   click(element: string): Promise<unknown>,
 *   type(text: string): Promise<unknown>,
 *   press(key: "Enter" | "Escape" | "Tab"): Promise<unknown>,
 *   selectAll(): Promise<unknown>,
 *   read<Result>(inPage: () => Result): Promise<Result>,
 *   close(): Promise<void>,
 * }} OtherPage
 */

export const findFirefox = () => findOnPath(["firefox-esr", "firefox"]);

/**
 * @param {string} url
 * @returns {Promise<OtherPage>}
 */
export async function openFirefox(url) {
  const browser = await puppeteer.launch({
    browser: "firefox",
    executablePath: findFirefox(),
    defaultViewport: size,
    extraPrefsFirefox: {
      "intl.accept_languages": "en-GB",
      // A microphone that beeps, and nobody who asks for it.
      "media.navigator.streams.fake": true,
      "media.navigator.permission.disabled": true,
      // Without any loudspeaker no sound would run in a page.
      "media.cubeb.force_mock_context": true,
      // The other one in the call is on this machine.
      "media.peerconnection.ice.loopback": true,
      "media.peerconnection.ice.obfuscate_host_addresses": false,
    },
  });
  const page = await browser.newPage();
  page.setDefaultTimeout(patienceMs);
  await page.goto(url);
  return {
    click: (element) => page.locator(`::-p-xpath(${element})`).click(),
    type: (text) => page.keyboard.type(text),
    press: (key) => page.keyboard.press(key),
    async selectAll() {
      await page.keyboard.down("Control");
      await page.keyboard.press("a");
      await page.keyboard.up("Control");
    },
    read: (inPage) => page.evaluate(inPage),
    close: () => browser.close(),
  };
}

async function findFreePort() {
  const probe = createServer().listen(0, "127.0.0.1");
  await once(probe, "listening");
  const { port } = probe.address();
  probe.close();
  return port;
}

async function isReady(server) {
  try {
    return (await fetch(`${server}/status`)).ok;
  } catch {
    return false;
  }
}

/** WebKit needs a display, and gets one that nobody sees. */
export const findWebKit = () => findOnPath(["Xvfb"]) && findOnPath(["WebKitWebDriver"]);

/**
 * Opens the browser that comes with WebKitGTK, whose engine is Safari's.
 * @param {string} url
 * @returns {Promise<OtherPage>}
 */
export async function openWebKit(url) {
  const folder = mkdtempSync(join(tmpdir(), "ulmera-webkit-"));
  const started = [];
  const start = (...program) => {
    const running = spawn(...program);
    started.push(running);
    // Whoever breaks the tests off leaves nothing behind.
    process.once("exit", () => running.kill());
    return running;
  };
  const cleanUp = async () => {
    for (const program of started.reverse()) {
      const ended = program.exitCode === null && once(program, "exit");
      program.kill();
      await ended;
    }
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
  };
  try {
    const screen = start("Xvfb", ["-displayfd", "3", "-screen", "0", "1600x1200x24"], {
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    });
    const [display] = await once(screen.stdio[3], "data");

    // It speaks the system's language, which needn't be installed under this name.
    symlinkSync("/usr/lib/locale/C.utf8", join(folder, "en_GB.UTF-8"));
    const port = await findFreePort();
    start(findWebKit(), [`--port=${port}`], {
      stdio: "ignore",
      env: {
        ...process.env,
        DISPLAY: `:${`${display}`.trim()}`,
        GDK_BACKEND: "x11",
        // Its other way of drawing wants a graphics card.
        WEBKIT_SKIA_ENABLE_CPU_RENDERING: "1",
        XDG_CONFIG_HOME: folder,
        XDG_CACHE_HOME: folder,
        XDG_DATA_HOME: folder,
        LOCPATH: folder,
        LC_ALL: "en_GB.UTF-8",
      },
    });
    const server = `http://127.0.0.1:${port}`;
    const end = Date.now() + patienceMs;
    while (!(await isReady(server))) {
      if (Date.now() > end) throw new Error("WebKitWebDriver doesn't answer.");
      await new Promise((resolve) => setTimeout(resolve, 100));
    }

    const driver = await new Builder()
      .usingServer(server)
      .withCapabilities({
        browserName: "MiniBrowser",
        "webkitgtk:browserOptions": { args: ["--automation"] },
      })
      .build();
    await driver
      .manage()
      .window()
      .setRect({ x: 0, y: 0, ...size });
    await driver.get(url);
    /** It refuses to click what isn't there, still moves or lies under something. */
    const isClicked = async (element) => {
      try {
        await driver.findElement(By.xpath(element)).click();
        return true;
      } catch {
        return false;
      }
    };
    const keys = { Enter: Key.ENTER, Escape: Key.ESCAPE, Tab: Key.TAB };
    const type = (text) => driver.actions().sendKeys(text).perform();
    return {
      click: (element) =>
        driver.wait(() => isClicked(element), patienceMs, `Nobody can click ${element}`),
      type,
      press: (key) => type(keys[key]),
      selectAll: () =>
        driver.actions().keyDown(Key.CONTROL).sendKeys("a").keyUp(Key.CONTROL).perform(),
      read: (inPage) => driver.executeScript(inPage),
      async close() {
        await driver.quit();
        await cleanUp();
      },
    };
  } catch (error) {
    await cleanUp();
    throw error;
  }
}
