/*
 * Runs the notifier for Linux, macOS and Windows without a desktop. The start helper hands it a
 * Notification class that collects what is shown, so the tests can read the options and emit
 * clicks and closes themselves. The escaping of text and the names of hotkeys are checked as plain
 * functions.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { pictures, RecordedNotification } from "../toolkit/chromium/desktop";
import { comboToAccelerator } from "./mic-hotkey";
import { createNativeNotifier, escapeXml, notificationToastXml } from "./notifications";

function start(platform: NodeJS.Platform) {
  const shown: RecordedNotification[] = [];
  class Notification extends RecordedNotification {
    static isSupported = () => true;
    override show() {
      shown.push(this);
    }
  }
  // A real folder, because the notifier writes its icons to the disk.
  const iconDir = mkdtempSync(join(tmpdir(), "ulmera-icons-"));
  const told = { onActivate: vi.fn(), onAttention: vi.fn(), log: vi.fn() };
  const toolkit = { Notification, nativeImage: pictures };
  const notifier = createNativeNotifier({
    toolkit,
    protocol: "ulmera",
    iconDir,
    platform,
    ...told,
  });
  return { ...notifier, ...told, shown, iconDir };
}

test("a notification leads to its place, and gives way to a newer one of its tag only", () => {
  const { show, shown, onActivate, onAttention } = start("linux");
  const closed = vi.fn();
  show({ title: "One", route: "/chat/1", tag: "chat" });
  shown[0]?.on("close", closed);
  show({ title: "Two", route: "/chat/1", tag: "chat", attention: true });
  expect(closed).toHaveBeenCalledOnce();
  // Without a tag each gets a key of its own, so neither closes anything.
  for (const title of ["Three", "Four"]) show({ title, route: "/app" });
  expect(closed).toHaveBeenCalledOnce();
  // The late end of the first one doesn't forget the second.
  shown[0]?.emit("close");
  show({ title: "Five", route: "/chat/1", tag: "chat" });
  shown.at(-1)?.emit("click");
  expect(onActivate.mock.calls).toEqual([["ulmera://chat/1"]]);
  // Only "Two" asked for attention.
  expect(onAttention).toHaveBeenCalledOnce();
  show({ title: "Elsewhere", route: "https://elsewhere.test" });
  // "Elsewhere" has no route that begins with a slash, so it isn't shown and the count stays at
  // "One" to "Five".
  expect(shown).toHaveLength(5);
});

/**
 * Names no media type, so the content alone can tell what the picture is.
 */
const pictureUrl = (start: string) => `data:;base64,${btoa(start)}`;
const png = pictureUrl("\x89PNG\r\n\x1a\n");

test("elsewhere the system shows the picture, and on Linux the text as it was written", () => {
  const [linux, mac] = [start("linux"), start("darwin")];
  const news = { title: "R & D", body: "<b>1 < 2</b> & more", route: "/app" };
  linux.show({ ...news, iconDataUrl: png });
  // This picture comes out empty, and the options below must then have no icon.
  linux.show({ ...news, iconDataUrl: pictureUrl("RIFF....WEBP") });
  mac.show(news);
  expect(linux.shown[0]?.options.icon.toDataURL()).toContain("data:image/png");
  expect(linux.shown[1]?.options).toEqual({
    title: "R & D",
    body: "&lt;b&gt;1 &lt; 2&lt;/b&gt; &amp; more",
  });
  expect(mac.shown[0]?.options.body).toBe(news.body);
});

test("Windows gets a document of its own, and each picture as one file", () => {
  const { show, shown, iconDir, onActivate } = start("win32");
  // Equal bytes have an equal hash and so the same file name: two notifications, one file.
  for (const title of ["One", "Two"]) show({ title, route: "/app", iconDataUrl: png });
  const [icon, ...others] = readdirSync(iconDir);
  expect(others).toEqual([]);
  expect(shown[1]?.options.toastXml).toContain(`src="${join(iconDir, icon ?? "")}"`);
  shown[0]?.emit("click");
  // The system opens the link from the document there; a call here would open it twice.
  expect(onActivate).not.toHaveBeenCalled();
  rmSync(iconDir, { recursive: true });
});

test("what people write can't break the document", () => {
  // The two control characters vanish, while the emoji, a pair of surrogates, stays whole.
  expect(escapeXml(`<a> & "b" 'c'\u000b\u0000 😀`)).toBe(
    "&lt;a&gt; &amp; &quot;b&quot; &apos;c&apos; 😀",
  );
  // With no body and no icon, neither element may appear, not even empty.
  expect(notificationToastXml({ title: "T", launchUrl: "ulmera://a?b&c" })).toBe(
    '<toast activationType="protocol" launch="ulmera://a?b&amp;c"><visual><binding template="ToastGeneric"><text>T</text></binding></visual></toast>',
  );
});

test.each([
  ["Ctrl+Shift+M", "CommandOrControl+Shift+M"],
  ["Meta+ArrowUp", "Super+Up"],
  ["Alt+Escape", "Alt+Esc"],
])("%s is %s to the system", (combo, accelerator) => {
  expect(comboToAccelerator(combo)).toBe(accelerator);
});
