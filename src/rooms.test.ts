/*
 * Holds the source tree to its rules by reading it as text. The first part sorts paths into rooms
 * and checks each import against the order of the rooms. The second finds exports that the app
 * would pass over because the file's name or the declaration's form is off. The last compares the
 * README with the folders on disk. Small tables of cases test the two rule functions themselves
 * before they are applied to the real files.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, normalize, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";

/** Rooms of screens: each holds folders, and each folder is one subject. */
const screenRooms = [
  "src/chats",
  "src/messages",
  "src/composer",
  "src/calls",
  "src/communities",
  "src/settings",
  "src/sign-in",
];

/**
 * Who may use whom. A room imports from itself and from what stands before it in the list. Rooms of
 * screens never use one another: slots and requests in `src/shell` stand between them. Inside such a
 * room a folder uses another one only through its entry.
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
  ["src/media"],
  ["src/derived"],
  ["src/ui"],
  ["src/shell"],
  ["src/widgets"],
  screenRooms,
  ["src/app"],
];

/** Rooms beside the page. */
const others: Record<string, readonly string[]> = {
  service: ["proto/gen", "src/schema", "src/lib", "src/wire", "src/identity/api-paths"],
  "src/host": ["src/lib", "src/telemetry"],
  "src/sw": ["src/lib"],
};

const root = fileURLToPath(new URL("..", import.meta.url));
const rooms = [...floors.flat(), ...Object.keys(others)];
/**
 * The slash keeps a room from claiming a neighbour whose name merely begins the same: "src/client"
 * doesn't hold "src/clients/a".
 */
const within = (path: string, room: string) => path === room || path.startsWith(`${room}/`);
/**
 * The longest match wins, should one room lie inside another. Undefined for a path outside them
 * all.
 */
const roomOf = (path: string) =>
  rooms.filter((room) => within(path, room)).sort((a, b) => b.length - a.length)[0];
/**
 * Gives -1 for the rooms beside the page, which stand on no floor.
 */
const floorOf = (room: string) => floors.findIndex((floor) => floor.includes(room));

/** The folder of a room that a file lies in; none for the room's own files. */
const folderOf = (path: string, room: string): string | undefined =>
  path
    .slice(room.length + 1)
    .split("/")
    .slice(0, -1)[0];

/**
 * Takes paths from the root; `to` may lack its extension, as imports do. A path outside the rooms
 * on either side is refused.
 */
function mayUse(from: string, to: string): boolean {
  const [user, used] = [roomOf(from), roomOf(to)];
  if (user === undefined || used === undefined) return false;
  if (user === used) {
    // From "src/messages/list" to "src/messages/bubble/Bubble" the folder is "bubble", not "list",
    // so only a path ending in "/entry" would pass. A room's own files have no folder and are open
    // to the whole room.
    const folder = folderOf(to, used);
    const isNeighbour = folder !== undefined && folder !== folderOf(from, user);
    return !isNeighbour || !screenRooms.includes(used) || /\/entry(\.tsx?)?$/.test(to);
  }
  // The lists may name less than a room: `service` gets one module of "src/identity", not the
  // rest.
  const allowed = others[user];
  if (allowed) return allowed.some((room) => within(to, room));
  // Without the first test, the floor -1 of a room beside the page would count as lower than any
  // other. Rooms of screens share floor 14, and 14 < 14 keeps them apart.
  return !(used in others) && floorOf(used) < floorOf(user);
}

test.each([
  ["src/messages/list/MessageList.tsx", "src/text/names", true],
  ["src/text/names.ts", "src/messages/list/MessageList", false],
  ["src/messages/list/MessageList.tsx", "src/messages/list/window", true],
  ["src/messages/list/MessageList.tsx", "src/messages/bubble/entry", true],
  ["src/messages/list/MessageList.tsx", "src/messages/bubble/Bubble", false],
  ["src/messages/list/MessageList.tsx", "src/composer/send/entry", false],
  ["src/app/App.tsx", "src/messages/entry", true],
  ["service/main.ts", "src/client/current-client", false],
])("%s may use %s: %s", (from, to, isAllowed) => {
  expect(mayUse(from, to)).toBe(isAllowed);
});

/**
 * Yields paths from the root, without looking whether they exist. In
 * "src/messages/panel/side-list.ts", "../list/entry" becomes "src/messages/list/entry". Packages
 * match none of the three prefixes and are skipped. The pattern covers static, bare and dynamic
 * imports, with the path in double quotes.
 */
function* importsOf(file: string): Generator<string> {
  const code = readFileSync(join(root, file), "utf8");
  for (const [, , path] of code.matchAll(/\b(from|import)\s*\(?\s*"([^"]+)"/g)) {
    if (!path) continue;
    if (path.startsWith("@proto/")) yield `proto/gen/${path.slice(7)}`;
    else if (path.startsWith("@/")) yield `src/${path.slice(2)}`;
    else if (path.startsWith(".")) yield normalize(join(file, "..", path));
  }
}

/**
 * Paths are relative to the root, as `mayUse` expects. Tests are left out, and so may import
 * across rooms.
 */
const files = ["src", "service"]
  .flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, encoding: "utf8" }).map((name) =>
      relative(root, join(root, folder, name)),
    ),
  )
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file) && roomOf(file));

test("rooms use only what stands before them", () => {
  // If the walk found no files, the check below would pass without having looked at anything.
  expect(files.length).toBeGreaterThan(10);
  const broken = files.flatMap((file) =>
    [...importsOf(file)].filter((used) => !mayUse(file, used)).map((used) => `${file} → ${used}`),
  );
  expect(broken).toEqual([]);
});

/** What a file must export for the app to find it; the second comes too late for anything that its type lacks. */
const found = [
  [/\/brings\.tsx?$/, "export const brings: Brings = "],
  [/^src\/messages\/[^/]+\/chat-brings\.tsx?$/, "export const brings: ChatBrings = "],
  [/^src\/.*\/routes\.ts$/, "export const routes: readonly PageRoute[] = "],
] as const;

/**
 * A file with a name the app looks for must contain the exact declaration, type included. Any
 * other file is reported when it exports `brings` or imports the shared type's module:
 * "chat-brings.ts" under "src/calls" fits no pattern, so its export would go unnoticed.
 */
function isIgnored(file: string, code: string): boolean {
  const says = found.find(([name]) => name.test(file))?.[1];
  return says ? !code.includes(says) : /^export const brings\b|"@\/shell\/brings"/m.test(code);
}

test.each([
  ["src/calls/room/brings.ts", "export const brings: Brings = {};", false],
  ["src/calls/room/entry.ts", "export const brings: Brings = {};", true],
  ["src/calls/room/brings.ts", "export const adds: Brings = {};", true],
  ["src/calls/room/chat-brings.ts", "export const brings: ChatBrings = {};", true],
  ["src/messages/kinds/chat-brings.ts", "export const brings: ChatBrings = {};", false],
  ["src/messages/kinds/chat-brings.ts", "export const brings: Brings = {};", true],
])("%s with %j is ignored: %s", (file, code, expected) => {
  expect(isIgnored(file, code)).toBe(expected);
});

test("the app finds everything that a folder brings", () => {
  // Exempt from the check; "src/shell/brings.ts", for one, has the name of a file that brings
  // something.
  const readers = ["src/shell/brings.ts", "src/app/rooms.ts", "src/messages/column/parts.tsx"];
  const ignored = files.filter(
    (file) => !readers.includes(file) && isIgnored(file, readFileSync(join(root, file), "utf8")),
  );
  expect(ignored).toEqual([]);
});

test("the README names every folder of the rooms that it opens, and nothing that is gone", () => {
  const readme = readFileSync(join(root, "README.md"), "utf8");
  const rows = [...readme.matchAll(/^- `(src\/[\w-]+)`: (.*)$/gm)];
  expect(rows.length).toBeGreaterThan(10);
  for (const [, room = "", text = ""] of rows) {
    // Each backticked word without a slash in a room's row counts as a folder, so such a row can't
    // quote anything else that way. Folders named "testing" needn't be named.
    const named = [...text.matchAll(/`([\w-]+)`/g)].map(([, name]) => name);
    const folders = readdirSync(join(root, room), { withFileTypes: true })
      .filter((entry) => entry.isDirectory() && entry.name !== "testing")
      .map(({ name }) => name);
    expect(named.sort(), `Folders of ${room} in the README`).toEqual(folders.sort());
  }
  // Longer paths anywhere in the README must lead to a file or folder that exists.
  const paths = [...readme.matchAll(/`((?:src|service)\/[\w/.-]+)`/g)].map(([, path = ""]) => path);
  expect(paths.filter((path) => !existsSync(join(root, path)))).toEqual([]);
});
