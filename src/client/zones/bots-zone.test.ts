/*
 * Runs a BotsZone against a FakeRpc that records the calls it gets and gives the answers set by
 * each test. The zone also loads its list in the background, where no caller can await it, so the
 * tests poll with waitFor or let a timer turn pass before they go on. Counting the recorded calls
 * shows when the zone asks the service and when it stays quiet.
 */
import { BotService } from "@proto/ulmera/v1/rpc/bot_pb";
import { beforeEach, expect, test, vi } from "vitest";
import { randomUuid, uuidFromString } from "@/schema/ids";
import { World } from "../world/world";
import { BotsZone } from "./bots-zone";
import { FakeRpc } from "./testing/fake-rpc";

const botOf = (displayName: string, createdAtMs: number) => ({
  user: { id: uuidFromString(randomUuid()), displayName },
  createdAtMs: BigInt(createdAtMs),
});
const noLine = () => {
  throw new Error("no line");
};

let rpc: FakeRpc;
let bots: BotsZone;
beforeEach(() => {
  rpc = new FakeRpc();
  bots = new BotsZone(new World(), rpc.clients.bot);
});
const names = () => bots.myBots.get()?.map(({ user }) => user?.displayName) ?? null;
const asked = (name: string) => rpc.calls.filter(([method]) => method === name).length;

test("the list loads once, and again only after a failure", async () => {
  rpc.answer(BotService, { listMyBots: noLine });
  bots.ensureLoaded();
  bots.ensureLoaded();
  await vi.waitFor(() => expect(asked("listMyBots")).toBe(1));
  // One timer turn lets the rejected load run through its catch and finally. Until then the
  // loading flag is still up, and the next ensureLoaded would do nothing.
  await new Promise((resolve) => setTimeout(resolve));
  expect(names()).toBeNull();
  rpc.answer(BotService, { listMyBots: { bots: [botOf("Weather", 1)] } });
  bots.ensureLoaded();
  await vi.waitFor(() => expect(names()).toEqual(["Weather"]));
  bots.ensureLoaded();
  expect(asked("listMyBots")).toBe(2);
});

test("a bot made before the list was loaded doesn't hide the others", async () => {
  const [old, fresh] = [botOf("Weather", 1), botOf("News", 2)];
  // The list fails here, so the load that create starts behind itself can't bring the older bot
  // yet.
  rpc.answer(BotService, { listMyBots: noLine, createBot: { bot: fresh, token: "secret" } });
  const made = await bots.create({ handle: "newsbot", displayName: "News" });
  expect([made.token, names()]).toEqual(["secret", ["News"]]);
  await new Promise((resolve) => setTimeout(resolve));
  rpc.answer(BotService, { listMyBots: { bots: [old, fresh] } });
  // The list is no longer null, but it isn't whole either, so this call still asks the service.
  bots.ensureLoaded();
  await vi.waitFor(() => expect(names()).toEqual(["Weather", "News"]));
});

test("a new token loads the list again only if it was loaded", async () => {
  const id = randomUuid();
  rpc.answer(BotService, { rotateBotToken: { token: "new" }, listMyBots: { bots: [] } });
  expect(await bots.rotateToken(id)).toBe("new");
  expect(asked("listMyBots")).toBe(0);
  await bots.load();
  await bots.rotateToken(id);
  // One call is the explicit load, the other is the reload that a rotation starts once there is a
  // list.
  expect(asked("listMyBots")).toBe(2);
});

test("only places that a bot has reached are kept for it", async () => {
  await bots.commitCursors(new Map([["user:", new Uint8Array()]]));
  expect(rpc.calls).toEqual([]);
  await bots.commitCursors(
    new Map([
      ["user:", new Uint8Array()],
      ["chat:a", Uint8Array.of(1)],
    ]),
  );
  // The request is recorded in its JSON form, where bytes are base64: the single byte 1 reads
  // AQ==.
  expect(rpc.calls).toEqual([
    ["commitBotCursors", { cursors: [{ streamKey: "chat:a", cursor: "AQ==" }] }],
  ]);
});
