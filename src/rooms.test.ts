import { readdirSync, readFileSync } from "node:fs";
import { join, normalize, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";

/**
 * Who may use whom. A room imports from itself and from what stands before it in the list; the
 * screens see one another only through the small entry files named below.
 */
const floors: readonly (readonly string[])[] = [
  ["src/lib"],
  ["proto/gen"],
  ["src/schema"],
  ["src/i18n"],
  ["src/text"],
  ["src/telemetry"],
  ["src/wire"],
  ["src/identity"],
  ["src/client"],
  ["src/ui"],
  ["src/shell"],
  [
    "src/identity/screens",
    "src/chats",
    "src/messages",
    "src/composer",
    "src/calls",
    "src/communities",
    "src/settings",
  ],
  ["src/app"],
];

/** Rooms beside the page. */
const others: Record<string, readonly string[]> = {
  service: ["proto/gen", "src/schema", "src/lib", "src/wire", "src/identity/api-paths"],
  "src/host": ["src/lib", "src/telemetry"],
  "src/sw": ["src/lib"],
};

/** Files through which screens may be used by other screens. */
const entryFile = /\/entry\.tsx?$/;

const root = fileURLToPath(new URL("..", import.meta.url));
const rooms = [...floors.flat(), ...Object.keys(others)];
const within = (path: string, room: string) => path === room || path.startsWith(`${room}/`);
const roomOf = (path: string) =>
  rooms.filter((room) => within(path, room)).sort((a, b) => b.length - a.length)[0];
const floorOf = (room: string) => floors.findIndex((floor) => floor.includes(room));

function mayUse(from: string, to: string): boolean {
  const [user, used] = [roomOf(from), roomOf(to)];
  if (user === undefined || used === undefined) return false;
  if (user === used) return true;
  const allowed = others[user];
  if (allowed) return allowed.some((room) => within(to, room));
  if (used in others) return false;
  const [userFloor, usedFloor] = [floorOf(user), floorOf(used)];
  return usedFloor < userFloor || (usedFloor === userFloor && entryFile.test(to));
}

function* importsOf(file: string): Generator<string> {
  const code = readFileSync(join(root, file), "utf8");
  for (const [, , path] of code.matchAll(/\b(from|import)\s*\(?\s*"([^"]+)"/g)) {
    if (!path) continue;
    if (path.startsWith("@proto/")) yield `proto/gen/${path.slice(7)}`;
    else if (path.startsWith("@/")) yield `src/${path.slice(2)}`;
    else if (path.startsWith(".")) yield normalize(join(file, "..", path));
  }
}

test("rooms use only what stands before them", () => {
  const files = ["src", "service"]
    .flatMap((folder) =>
      readdirSync(join(root, folder), { recursive: true, encoding: "utf8" }).map((name) =>
        relative(root, join(root, folder, name)),
      ),
    )
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file) && roomOf(file));
  expect(files.length).toBeGreaterThan(10);
  const broken = files.flatMap((file) =>
    [...importsOf(file)].filter((used) => !mayUse(file, used)).map((used) => `${file} → ${used}`),
  );
  expect(broken).toEqual([]);
});
