import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { fakeHost } from "../testing/fake-host";
import { offerAutostart } from "./autostart";

test("Linux starts the app by a file, whose absence counts whoever has removed it", async () => {
  const { host, ask } = fakeHost();
  host.setup.env.XDG_CONFIG_HOME = host.userData;
  host.setup.env.APPIMAGE = "/home/anna/My Apps/Ulmera.AppImage";
  offerAutostart(host);
  const hidden = { autoStart: true, startMinimized: true };
  expect(await ask("set_autostart_prefs", hidden)).toEqual(hidden);
  const entry = join(host.userData, "autostart/ulmera.desktop");
  const command = `"/home/anna/My Apps/Ulmera.AppImage" ${host.userData} --ulmera-start-minimized`;
  expect(readFileSync(entry, "utf8")).toContain(`\nExec=${command}\n`);
  rmSync(entry);
  expect(await ask("get_autostart_prefs")).toEqual({ autoStart: false, startMinimized: true });
  expect(await ask("set_autostart_prefs", { startMinimized: true })).toEqual({
    autoStart: false,
    startMinimized: false,
  });
  rmSync(host.userData, { recursive: true });
});
