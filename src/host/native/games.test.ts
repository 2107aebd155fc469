import { mkdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { fakeHost } from "../testing/fake-host";
import { Games } from "./games";

afterEach(() => void vi.unstubAllGlobals());

const hour = 3600;

test.each([
  ["a fresh list is used as it is", 23 * hour, "[1]", ["[0]"], "[0]"],
  ["an old one until the newest comes", 25 * hour, "[1]", ["[0]", "[1]"], "[1]"],
  ["an old one when something else comes", 25 * hour, "<html>", ["[0]"], "[0]"],
  ["without any, the one that was shipped", null, "<html>", ["[9]"], null],
])("known games: %s", async (_, age, answer, fed, kept) => {
  const { host } = fakeHost();
  const cache = join(host.userData, "discord-detectables.json");
  const shipped = join(host.userData, "public/assets/db");
  mkdirSync(shipped, { recursive: true });
  writeFileSync(join(shipped, "discord-detectables.json"), "[9]");
  if (age) {
    writeFileSync(cache, "[0]");
    utimesSync(cache, Date.now() / 1000 - age, Date.now() / 1000 - age);
  }
  host.setup.env.ULMERA_DETECTABLES_URL = "https://games.test/";
  const fetcher = vi.fn(async () => new Response(answer));
  vi.stubGlobal("fetch", fetcher);
  const lists: string[] = [];
  class GamesWatcher {
    setCallback() {}
    updateDetectables(list: string) {
      lists.push(list);
    }
  }
  const loader = { loadNativeModule: () => ({ GamesWatcher }) };
  new Games(host, loader as never).bootstrapGamesWatcher(() => {});
  await vi.waitFor(() => expect(lists).toEqual(fed));
  await new Promise((resolve) => setTimeout(resolve));
  expect(fetcher).toHaveBeenCalledTimes(age === 23 * hour ? 0 : 1);
  if (kept) expect(readFileSync(cache, "utf8")).toBe(kept);
  rmSync(host.userData, { recursive: true });
});
