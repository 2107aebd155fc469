/*
 * Runs several tabs in one process, joined by a real broadcast channel, and checks that the copies
 * come to equal the master. Each tab has stores of its own and takes a role through the mirror;
 * tests change the master's stores and wait, since messages arrive later. All tabs use the same
 * channel name, so each test has to close its tabs or they would talk into the next one. The last
 * test mixes random changes with changes of master.
 */
import { create } from "@bufbuild/protobuf";
import { ChatSchema } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { UserSchema } from "@proto/ulmera/v1/domain/user_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { TableStore } from "@/lib/store/table-store";
import { ValueStore } from "@/lib/store/value-store";
import { PendingState, SyncPhase, TabRole } from "@/wire/phases";
import { UlmeraError } from "@/wire/ulmera-error";
import type { PendingMessage } from "../queue/pending-message";
import { emptyWindow, refreshWindowView } from "../world/timeline-window";
import { World } from "../world/world";
import { worldTableNames } from "../world/world-tables";
import { mirroredStores } from "./mirrored-stores";
import { startStoreMirror } from "./store-mirror";

const { Master, Slave } = TabRole;

let tabs: Tab[];
beforeEach(() => {
  tabs = [];
});
afterEach(() => {
  for (const tab of tabs) tab.close();
});

/** What one tab knows, kept like the master's. */
class Tab {
  readonly world = new World();
  readonly work = {
    syncPhase: new ValueStore(SyncPhase.Idle),
    pendingMessages: new TableStore<PendingMessage>(),
    pendingIdsByTimeline: new TableStore<readonly string[]>(),
  };
  readonly #channel = new BroadcastChannel("mirror");
  /**
   * Does nothing until the first role, so that `become` can end the former side without asking
   * whether there is one.
   */
  #stop = () => {};

  constructor(readonly tabId: string) {
    tabs.push(this);
  }

  become(role: TabRole): this {
    // The old side ends before the new one starts; otherwise one tab would be source and copy at
    // once.
    this.#stop();
    const stores = mirroredStores(this.world, this.work);
    this.#stop = startStoreMirror(role, { stores, channel: this.#channel, tabId: this.tabId });
    return this;
  }

  close(): void {
    this.#stop();
    // A test may close a tab that is closed again after it, and the second call must find nothing
    // left to stop.
    this.#stop = () => {};
    this.#channel.close();
  }

  /**
   * Covers the world's tables and `selfId` only. A test about `work` or another value has to look
   * at it directly.
   */
  get content(): object {
    const tables = worldTableNames.map((name) => [name, this.world.tables[name].byId()]);
    return { ...Object.fromEntries(tables), selfId: this.world.selfId.get() };
  }

  addChat(id: string, title: string): void {
    this.world.tables.chats.setKey(id, create(ChatSchema, { title }));
  }
}

/**
 * Builds new objects on every call, so two windows are equal but never identical. The identity
 * checks below depend on that.
 */
const loadedWindow = () => {
  const messages = [create(MessageSchema, { msgId: 1n, text: { text: "Hello" } })];
  return refreshWindowView({ ...emptyWindow(), slices: [{ messages }] }, 1n);
};

const expectAlike = (...[first, ...others]: Tab[]) =>
  vi.waitFor(() => {
    // `content` is read anew on every attempt, from the master too, so a state still in motion is
    // simply compared again.
    for (const { content } of others) expect(content).toEqual(first?.content);
  }, 5000);

test("a new tab catches up, keeps what it brought from the cache, and empties nobody's tables", async () => {
  const master = new Tab("1").become(Master);
  master.addChat("hikes", "Hikes");
  master.world.selfId.set("anna");
  master.world.tables.windows.setKey("hikes", loadedWindow());
  const other = new Tab("2").become(Slave);
  await expectAlike(master, other);
  const fewest = vi.fn();
  other.world.tables.chats.listen(fewest);

  const third = new Tab("3");
  third.addChat("hikes", "Hikes");
  // Known only to this tab's cache: it has to disappear for the tabs to be alike.
  third.addChat("left", "Left long ago");
  third.world.tables.windows.setKey("hikes", loadedWindow());
  const cached = [third.world.tables.chats, third.world.tables.windows].map((t) => t.get("hikes"));
  third.become(Slave);
  await expectAlike(master, third);
  // Rows that equal the master's must stay the same objects.
  expect(third.world.tables.chats.get("hikes")).toBe(cached[0]);
  expect(third.world.tables.windows.get("hikes")).toBe(cached[1]);
  // The third tab's arrival must not touch the chats of one that is already up to date.
  expect(fewest).not.toHaveBeenCalled();
});

test("a world that begins anew does so in every tab", async () => {
  const master = new Tab("1").become(Master);
  const other = new Tab("2").become(Slave);
  for (const id of ["hikes", "left"]) master.addChat(id, id);
  await expectAlike(master, other);
  const chats = other.world.tables.chats;
  let fewest = chats.size;
  chats.listen(() => {
    fewest = Math.min(fewest, chats.size);
  });
  // Reset and new chat follow without a pause. The copy may go from two chats to one, as "left"
  // disappears, but must never be seen empty: `fewest` ends at 1, not 0.
  master.world.reset();
  master.addChat("hikes", "Long hikes");
  await expectAlike(master, other);
  expect([fewest, chats.get("hikes")?.title]).toEqual([1, "Long hikes"]);
});

test("why a message was refused is known in every tab", async () => {
  const [master, other] = [new Tab("1").become(Master), new Tab("2").become(Slave)];
  const error = new UlmeraError(7, "not allowed");
  const refused = { randomId: "r", state: PendingState.Rejected, error } as PendingMessage;
  master.work.pendingMessages.setKey("r", refused);
  await vi.waitFor(() => expect(other.work.pendingMessages.get("r")).toEqual(refused));
  // A structured clone doesn't keep an error's own class, so this holds only if the error is
  // packed and rebuilt.
  expect(other.work.pendingMessages.get("r")?.error).toBeInstanceOf(UlmeraError);
});

test("whatever happens, the tabs end up alike", async () => {
  // Set MIRROR_SEED to the number from a failure to repeat its actions. How timers and messages
  // interleave may still differ.
  const seed = Number(process.env.MIRROR_SEED ?? Date.now() % 100_000);
  let state = seed;
  const random = (below: number) => {
    // The product stays far below 2^53, so the arithmetic is exact. Seed 1 gives 48,282, and thus
    // "id 42" as the first id.
    state = (state * 48_271 + 11) % 2_147_483_647;
    return state % below;
  };
  let master = new Tab("0").become(Master);
  let others: Tab[] = [];
  for (let step = 0; step < 400; step++) {
    const { chats, users, participantsCount } = master.world.tables;
    // With just 60 ids, later steps often hit rows that exist already.
    const id = `id ${random(60)}`;
    // Of 40 outcomes, 3 to 9 delete a chat, 10 to 19 set a user, 20 to 24 a count, and the rest
    // add a chat. When 1 or 2 can't apply, they fall through to the deletion.
    const action = random(40);
    if (action === 0) master.world.reset();
    else if (action === 1 && others.length < 4) others.push(new Tab(`${step}`).become(Slave));
    else if (action === 2 && others.length > 0) {
      const next = others.shift() as Tab;
      // The old master may stay, and may notice later than the new one.
      if (random(2)) master.close();
      else others.push(master);
      // An old master that stays is still one at this point, so two sources share the channel
      // until the next line. One that was closed isn't in `others` and must not start again.
      next.become(Master);
      if (others.includes(master)) master.become(Slave);
      master = next;
    } else if (action < 10) chats.delKey(id);
    else if (action < 20) users.setKey(id, create(UserSchema, { displayName: `${step}` }));
    else if (action < 25) participantsCount.setKey(id, step);
    else master.addChat(id, `${random(5)}`);
    // About every fourth step gives messages time to arrive; between these pauses changes pile up.
    if (random(4) === 0) await new Promise((resolve) => setTimeout(resolve, random(3)));
  }
  others = [...others, new Tab("last").become(Slave)];
  await expectAlike(master, ...others).catch((error) => {
    throw new Error(`MIRROR_SEED=${seed}`, { cause: error });
  });
});
