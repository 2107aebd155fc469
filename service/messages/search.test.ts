/*
 * Runs one conversation through searchMessages, across all timelines and within one, then edits
 * and deletes a message to see that the index follows. The first three messages are found by text,
 * poll title and file name.
 */
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { expect, test } from "vitest";
import { idText } from "../core/ids";
import { postMessage } from "./post";
import { startScene, to } from "./test-scene";

test("what was said long ago is found by any part of its words, as they are now", async () => {
  const { service, scene, anna, oleg } = await startScene();
  const { timeline } = service.as(anna);
  const { timelineId } = scene.chat([anna, oleg]);
  await scene.say(anna, timelineId, "Жёлтый чемодан у входа");
  const poll = { question: { text: "Берём зонты?" }, options: [{ text: "да" }, { text: "нет" }] };
  await timeline.sendMessage({ ...to(timelineId), poll });
  const files = [scene.file({ fileName: "Расписание.pdf" })];
  await timeline.sendMessage({ ...to(timelineId), files });
  service.engine.transact((tx) => {
    const more = { contentKind: ContentKind.TEXT, text: { text: "ещё" } };
    // With 2503 messages, two steps of 1000 reach back only to message 502, so the first three are
    // left to the third step, which asks the index.
    for (let count = 0; count < 2500; count++) {
      postMessage(tx, idText(timelineId), oleg.id, more);
    }
  });
  const idsOf = async (query: string, everywhere = true) => {
    const where = everywhere ? {} : { timelineId };
    const { messages } = await timeline.searchMessages({ ...where, query, page: { limit: 3 } });
    return messages.map(({ msgId }) => Number(msgId));
  };
  for (const everywhere of [true, false]) {
    expect(await idsOf("ЧЕМОДАН елты", everywhere)).toEqual([1]);
    expect(await idsOf("зонт", everywhere)).toEqual([2]);
    expect(await idsOf("писание.pdf", everywhere)).toEqual([3]);
    // One letter makes no triple, so the index can't help and the steps go on to the oldest
    // message.
    expect(await idsOf("у", everywhere)).toEqual([1]);
    // Quotes and OR are sought as plain letters, not as query syntax.
    expect(await idsOf('"чемодан" OR', everywhere)).toEqual([]);
    expect(await idsOf("еще", everywhere)).toEqual([2503, 2502, 2501]);
  }
  await timeline.editMessage({ timelineId, msgId: 1n, text: { text: "Синий рюкзак" } });
  expect([await idsOf("чемодан"), await idsOf("рюкзак")]).toEqual([[], [1]]);
  await timeline.deleteMessage({ timelineId, msgIds: [1n] });
  expect(await idsOf("рюкзак")).toEqual([]);
  await service.stop();
});
