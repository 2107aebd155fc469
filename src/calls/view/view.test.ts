/*
 * Checks the layout, the waiting for lost people and the sorting of tiles with exact numbers,
 * without rendering anything. Times and sizes are passed in by hand, so no test depends on a clock
 * or a browser. Only the test of grid, strip and full needs participants, which a made-up room
 * supplies.
 */
import { expect, test } from "vitest";
import { MadeUpRoom } from "@/media/testing/made-up-room";
import {
  type CallTile,
  callTiles,
  coveredCorners,
  enteringTiles,
  placeOutsideGrid,
} from "./call-tiles";
import { ReconnectTracker } from "./missing";
import { arrangeTiles, placeTile, type TilePlace } from "./tile-grid";
import { horizontalTilesLayout as horizontal, verticalTilesLayout } from "./tile-rules";

const usual = { aspectRatio: 16 / 9, horizontal, vertical: verticalTilesLayout.usual };
const compact = { ...usual, vertical: verticalTilesLayout.compact };
const screen = { width: 1280, height: 720 };

// Each row ends with the x, y and width of the last tile, where a wrong row or offset shows. Seven
// tiles are 320 px wide in four columns but 426.67 px in three, so three win, and the last stands
// alone in the third row.
test.each([
  ["one fills the screen", 1, screen, usual, [0, 0, 1280]],
  ["two stand side by side", 2, screen, usual, [640, 180, 640]],
  ["of three the last stands in the middle", 3, screen, usual, [320, 360, 640]],
  ["of five the last row is short; a tie is laid out wide", 5, screen, usual, [640, 360, 426.67]],
  ["seven are larger in a square", 7, screen, usual, [426.67, 480, 426.67]],
  ["two on a phone", 2, { width: 600, height: 900 }, compact, [0, 450, 600]],
])("tiles of a call: %s", (_, count, size, rules, last) => {
  const layout = arrangeTiles(count, size, rules);
  if (!layout) throw new Error("no layout");
  const { x, y, width } = placeTile(count - 1, count, layout);
  // Thirds of 1280 have no exact decimal form, hence the rounding to two places.
  expect([x, y, width].map((px) => Math.round(px * 100) / 100)).toEqual(last);
});

test("who falls out of the room keeps a place after two seconds, until they are back", () => {
  const tracker = new ReconnectTracker();
  const roster = ["anna", "boris", "clara"];
  const look = (call: string, present: string[], now: number, listed = roster) =>
    tracker.update(call, present, listed, now);
  look("call", ["anna", "boris"], 0);
  // Boris is missed from 1000 on, so his two seconds end at 3000; that very moment already counts
  // as long enough.
  expect(look("call", ["anna"], 1000)).toEqual({ missing: [], nextMs: 2000 });
  expect(look("call", ["anna"], 3000).missing).toEqual(["boris"]);
  // Clara has never been there; Boris comes back, goes again, and is out of the roster then.
  expect(look("call", ["anna", "boris"], 4000).missing).toEqual([]);
  // His return at 4000 erased the earlier start, so the full wait begins again.
  expect(look("call", ["anna"], 5000).nextMs).toBe(2000);
  // Four seconds have passed, yet leaving the roster removes him and his deadline.
  expect(look("call", ["anna"], 9000, ["anna"])).toEqual({ missing: [], nextMs: undefined });
  // Another call knows nobody yet.
  look("other", ["anna"], 9000);
  // Three seconds exceed the grace period, so the empty list comes from the forgotten people and
  // not from a wait still running.
  expect(look("other", ["anna"], 12_000).missing).toEqual([]);
});

const where = (tiles: readonly CallTile[]) =>
  tiles.map((tile) => {
    if (tile.kind === "live") return `${tile.participant.identity}: ${tile.where}`;
    return tile.kind === "strip" ? tile.identities.join("+") : `${tile.userId}: missing`;
  });

test("on the way into a call only those have a place who will keep it", () => {
  // Anna, who is the user here, is listed second, which shows that her own tile is moved to the
  // front.
  const listed = ["boris", "anna", "clara"].map((userId) => ({
    userId,
    isSharing: userId === "clara",
  }));
  const people = (wishes: object) =>
    enteringTiles("anna", listed, { hidesSelf: false, accentsStreams: false, ...wishes }).map(
      (tile) => tile.kind === "entering" && tile.userId,
    );
  expect(people({})).toEqual(["anna", "boris", "clara"]);
  expect(people({ hidesSelf: true })).toEqual(["boris", "clara"]);
  // Anna doesn't share, so the accent leaves her out although she isn't hidden.
  expect(people({ accentsStreams: true })).toEqual(["clara"]);
});

test("people stand in the grid, in the strip or in full, as the user wants", () => {
  const room = new MadeUpRoom({ identity: "anna", name: "Anna" });
  const [boris] = ["boris", "clara"].map((identity) => room.join(identity));
  const people = room.participants.get();
  // Clara is called missing while still in the room: she must keep her live tile and get no second
  // one.
  const usually = {
    maximized: undefined,
    hidesSelf: false,
    sharing: null,
    missing: ["dora", "clara"],
  };
  const tiles = (wishes: object) => callTiles(people, { ...usually, ...wishes });
  expect(where(tiles({}))).toEqual(["anna: grid", "boris: grid", "clara: grid", "dora: missing"]);
  expect(where(tiles({ hidesSelf: true }))[0]).toBe("anna");
  const sharing = new Set(["anna"]);
  expect(where(tiles({ sharing }))).toEqual([
    "boris+clara",
    "anna: grid",
    "boris: strip",
    "clara: strip",
  ]);
  // The user hides who alone shares: nobody is left for the grid.
  expect(where(tiles({ sharing, hidesSelf: true }))[0]).toBe("anna+boris+clara");
  // With somebody in full, everybody else goes to the strip, whether hidden or not.
  const full = tiles({ maximized: boris, hidesSelf: true });
  expect(where(full)).toEqual(["anna+clara", "anna: strip", "boris: full", "clara: strip"]);

  const insets = { top: 96, right: 32, bottom: 112, left: 32 };
  const place = placeOutsideGrid(full, insets, 84);
  const size = { width: 1000, height: 700 };
  // The strip's tiles stand on 700 - (84 + 16) = 600 and are capped at 200 px, so they are 112.5
  // px high and begin at y 487.5. Both with their gap take 408 of the 936 px between the insets,
  // which puts the first at 32 + 264 = 296. The ground reaches 8 px further on each side.
  expect(full.map((tile) => place(tile, size))).toMatchObject([
    { x: 288, width: 424 },
    { x: 296, y: 487.5, width: 200, height: 112.5 },
    { x: 0, y: 0, ...size },
    { x: 504, y: 487.5 },
  ]);

  // On a phone the strip keeps off the edges.
  const onPhone = placeOutsideGrid(full, { ...insets, left: 8, right: 8 }, 148);
  // Insets of 8 are raised to 16 for the tiles, and the ground's own margin brings its edge back
  // to 8.
  const strip = full[0] && onPhone(full[0], { width: 390, height: 844 });
  expect(strip).toMatchObject({ x: 8, width: 374 });
});

/**
 * It spans x from 300 to 1140 and begins at y 600, which the expected heights are measured from.
 */
const strip = { x: 300, y: 600, width: 840, height: 128 };

test.each([
  ["a large tile: only the second picture would be covered", [20, 100, 1400, 680], [180, 0]],
  ["a tile that ends above it", [120, 100, 1200, 400], [0, 0]],
  ["a phone's picture in full", [300, 0, 390, 844], [244, 244]],
])("the strip and the lower corners of %s", (_, [x, y, width, height], [left, right]) => {
  const tile = { x, y, width, height } as TilePlace;
  // The large tile ends at 780, so 180 px are covered. On the left 300 lies before 20 + 344 = 364,
  // but on the right 1140 doesn't reach 1420 - 240 = 1180, so that corner stays at 0.
  expect(coveredCorners(tile, strip)).toMatchObject({ left, right });
});
