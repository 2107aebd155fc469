import { ActivityType } from "@proto/ulmera/v1/domain/activity_pb";
import { expect, test } from "vitest";
import { idOf, idText } from "../core/ids";
import { Scene } from "../messages/test-scene";
import { TestReader } from "../sync/test-reader";
import { startTestService } from "../testing";

test("others see what somebody plays while they are there, with an icon that is asked for once", async () => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna" });
  const oleg = await service.createUser({ name: "Oleg" });
  const watcher = new TestReader(service, anna);
  watcher.ask({ case: "presenceSubscribe", value: { userIds: [idOf(oleg.id) ?? {}] } });
  const shown = () =>
    watcher.responses
      .splice(0)
      .flatMap((response) => (response.case === "presenceBatch" ? response.value.updates : []))
      .map(({ activities }) => activities.map(({ name }) => name));
  const player = new TestReader(service, oleg);
  shown();

  const game = { type: ActivityType.PLAYING, name: "Chess", clientAppKey: "Chess" };
  const play = (clientIconHash: string) =>
    service.as(oleg).activity.setActivity({ activities: [{ ...game, clientIconHash }] });
  const { resolved, needsIcon } = await play("a1");
  expect(needsIcon).toEqual(["Chess"]);
  expect(shown()).toEqual([["Chess"]]);
  const iconFile = new Scene(service).file({ fileName: "chess.png", mime: "image/png" });
  const icon = { clientAppKey: "Chess", name: "Chess", iconHash: "a1", iconFile };
  await service.as(oleg).activity.setApplicationIcon(icon);
  expect((await play("a1")).needsIcon).toEqual([]);
  // A program with another picture is another one, and changes nothing for the first.
  expect((await play("b2")).needsIcon).toEqual(["Chess"]);
  const id = resolved[0]?.applicationId;
  const found = await service.as(anna).activity.getApplications({ applicationIds: id ? [id] : [] });
  expect(found.iconFiles.map((file) => idText(file.id))).toEqual([idText(iconFile.fileId)]);

  player.close();
  service.clock.advance(10_000);
  expect(shown().at(-1)).toEqual([]);
  await service.stop();
});
