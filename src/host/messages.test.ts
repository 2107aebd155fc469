/*
 * Sends a question and a message from senders that must be refused, then one question that must be
 * answered.
 */
import { rmSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { handleIpc, hearPages } from "./messages";
import { fakeHost } from "./testing/fake-host";

test("only the program's own page is heard: no other file, no frame, and none that has gone", async () => {
  const fake = fakeHost();
  const { page: url } = fake.host.setup;
  const answer = vi.fn(() => "1.2.3");
  handleIpc(fake.host, "get_app_version", answer);
  hearPages(fake.host, "set_verbose_logs", answer);
  for (const senderFrame of [
    null,
    { url, parent: {} },
    { url: "file:///home/anna/Downloads/index.html", parent: null },
    { url: `blob:${url}`, parent: null },
    { url: "about:blank", parent: null },
  ]) {
    // A question is refused with an error, but a message is dropped silently, so only the uncalled
    // mock shows that it was.
    await expect(fake.ask("get_app_version", undefined, { senderFrame })).rejects.toThrow();
    fake.say("set_verbose_logs", true, { senderFrame });
  }
  expect(answer).not.toHaveBeenCalled();
  // The handler does work, so the refusals came from the sender.
  expect(await fake.ask("get_app_version")).toBe("1.2.3");
  rmSync(fake.host.userData, { recursive: true });
});
