import { expect, test } from "vitest";
import { dayMs } from "@/lib/durations";
import { idText } from "../core/ids";
import { startScene } from "../messages/test-scene";
import { TestReader } from "./test-reader";

test("who was away for weeks goes on where he stopped, after months he begins anew", async () => {
  const { service, scene, anna, oleg } = await startScene();
  const { timelineId } = scene.chat([anna, oleg]);
  const log = `timeline:${idText(timelineId)}`;
  await scene.say(anna, timelineId, "before");
  const { cursors } = await service.as(oleg).sync.getUserState({});
  const ofTimeline = cursors.filter(({ stream }) => {
    const key = stream?.key;
    return key?.case === "timeline" && idText(key.value.timelineId) === idText(timelineId);
  });
  const goOn = () => {
    const reader = new TestReader(service, oleg);
    reader.subscribe(...ofTimeline);
    return reader.take();
  };
  for (const text of ["one", "two"]) await scene.say(anna, timelineId, text);

  service.clock.advance(50 * dayMs);
  await scene.say(anna, timelineId, "three");
  await expect.poll(() => service.engine.log.read(log, 0, 9)).toHaveLength(4);
  expect(goOn()).toEqual(Array(3).fill("timeline messageSent"));
  service.clock.advance(20 * dayMs);
  await expect.poll(() => service.engine.log.read(log, 0, 9)).toHaveLength(1);
  expect(goOn()).toEqual(["timeline cursorExpired"]);
  await service.restart();
  expect(goOn()).toEqual(["timeline cursorExpired"]);
  await scene.say(anna, timelineId, "four");
  expect(service.engine.log.head(log)).toBe(5);
  await service.stop();
});
