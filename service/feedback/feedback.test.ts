import { FeedbackCategory } from "@proto/ulmera/v1/domain/feedback_pb";
import { expect, test } from "vitest";
import { hourMs } from "@/lib/durations";
import { outcomeOf } from "../chats/test-tools";
import { Scene } from "../messages/test-scene";
import { startTestService } from "../testing";

test("feedback of a sensible length is kept, with the files that its sender may show", async () => {
  const service = await startTestService();
  const anna = await service.createUser({ name: "Anna" });
  const lines: string[] = [];
  service.engine.print = (line) => lines.push(line);
  const file = new Scene(service).file({ fileName: "screen.png" });
  const { fileId, accessToken } = file;
  const submit = (text: string, fields = {}) =>
    service.as(anna).feedback.submitFeedback({ category: FeedbackCategory.IDEA, text, ...fields });
  const attachments = [{ fileId, accessToken }];
  expect((await submit("A darker dark,\nplease", { attachments })).id).toBeDefined();
  expect(lines).toEqual(["✎ IDEA · Anna: A darker dark, please"]);
  for (const [text, fields] of [
    ["  too short  ", {}],
    ["x".repeat(4001), {}],
    ["long enough", { category: FeedbackCategory.UNSPECIFIED }],
    ["long enough", { attachments: [{ fileId, accessToken: new Uint8Array(32) }] }],
    ["long enough", { attachments: Array(4).fill(attachments[0]) }],
  ] as const) {
    expect(await outcomeOf(submit(text, fields))).toBe("validation");
  }
  for (let count = 1; count < 20; count++) await submit("And another thing");
  expect(await outcomeOf(submit("One last thing"))).toBe("rateLimit");
  service.clock.advance(hourMs);
  await submit("There is more to say");
  await service.stop();
});
