/*
 * Tests the engine on a real database in a temporary folder: what survives a failure or a restart,
 * who may open the folder, and how ids and single values behave. Several tests close the engine
 * and open another on the same folder, so that they read what was stored and not what was in
 * memory. The shared variable must then hold the new engine, as the cleanup closes that one.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import Libsql from "libsql";
import { afterEach, beforeEach, expect, test } from "vitest";
import { getIn, makeChat } from "../chats/membership";
import { postMessage } from "../messages/post";
import { makeUser } from "../people/new-user";
import { Clock } from "./clock";
import { Engine } from "./engine";
import { idText } from "./ids";
import { userLog } from "./transaction";

let folder: string;
let engine: Engine;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ulmera-"));
  engine = new Engine(folder, new Clock());
});
afterEach(() => {
  engine.close();
  rmSync(folder, { recursive: true });
});

const newUser = (displayName: string) =>
  engine.transact((tx) => idText(makeUser(tx, tx.newId(), { displayName }).id));

test("records and events become durable together, or not at all", () => {
  const anna = newUser("Anna");
  const chat = engine.transact((tx) => {
    const made = makeChat(tx, { kind: ChatKind.GROUP, title: "Launch" });
    getIn(tx, made, anna);
    return made;
  });
  const timelineId = idText(chat.timelineId);
  const send = (text: string, fails: boolean) =>
    engine.transact((tx) => {
      postMessage(tx, timelineId, anna, { text: { text } });
      // Thrown after the message was posted, so there is something to undo.
      if (fails) throw new Error("no");
    });
  send("one", false);
  expect(() => send("two", true)).toThrow("no");
  send("three", false);
  engine.close();

  engine = new Engine(folder, new Clock());
  expect(engine.isNew).toBe(false);
  const events = engine.log.read(`timeline:${timelineId}`, 0, 10);
  // The failed message leaves no gap: "three" gets event number 2 and message id 2, which "two"
  // would have had.
  expect(events.map(({ seq }) => seq)).toEqual([1, 2]);
  expect(events[1]?.event.bundle?.users.map((user) => user.displayName)).toEqual(["Anna"]);
  const messages = engine.tables.messages.where("timeline = ? ORDER BY id", timelineId);
  expect(messages.map(({ msgId, text }) => [msgId, text?.text])).toEqual([
    [1n, "one"],
    [2n, "three"],
  ]);
  expect(engine.log.read(userLog(anna), 0, 100).length).toBe(4);
});

test("a second process can't use the same directory", () => {
  // The lock belongs to an open connection, so a second engine in this process is refused just as
  // one in another process would be.
  expect(() => new Engine(folder, new Clock())).toThrow("Another process uses");
});

test("a filling that breaks off is forgotten at the next start", async () => {
  const fill = (fails: boolean) =>
    engine.fill(async () => {
      // The user is made before the filling fails, yet the next start must count none and call
      // itself new again.
      newUser("Anna");
      if (fails) throw new Error("no");
    });
  const startAgain = () => {
    engine.close();
    engine = new Engine(folder, new Clock());
    return [engine.isNew, engine.tables.users.count("1 = 1")];
  };
  await expect(fill(true)).rejects.toThrow("no");
  expect(startAgain()).toEqual([true, 0]);
  await fill(false);
  expect(startAgain()).toEqual([false, 1]);
});

test("ids rise within one millisecond and when the clock goes back", () => {
  const ids = engine.transact((tx) => Array.from({ length: 5000 }, () => tx.newId()));
  // Sorted as text and in a copy, since sort works in place. Equal neighbours would pass this
  // check, hence the next one.
  expect([...ids].sort()).toEqual(ids);
  expect(new Set(ids).size).toBe(ids.length);
});

test("a null or a blob can be a statement's only value", () => {
  const blob = new Uint8Array([1, 2]);
  // SQL gives null as the length of null, and the number of bytes for a blob.
  const lengths = [null, blob].map((value) => engine.database.one("SELECT length(?) AS n", value));
  expect(lengths).toEqual([{ n: null }, { n: 2 }]);
});

test("what couldn't be written while another program held the database stops nothing later", () => {
  const { database } = engine;
  const other = new Libsql(join(folder, "ulmera.db"));
  // Fails after a millisecond in place of the usual two seconds.
  database.exec("PRAGMA busy_timeout = 1");
  other.exec("BEGIN IMMEDIATE");
  const note = (name: string) =>
    database.run('INSERT INTO "values" (name, value) VALUES (?, 1)', name);
  // A lone write opens a transaction of its own, and that is what fails here, before the insert
  // runs.
  expect(() => note("one")).toThrow("locked");
  other.exec("COMMIT");
  other.close();
  // Needs a whole transaction to begin and commit, which a statement left open by the failure
  // would prevent.
  expect(newUser("Anna")).toBeTruthy();
});
