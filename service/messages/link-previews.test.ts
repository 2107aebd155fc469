/*
 * Tests link cards from sending a message to the event that brings the finished card. The tests
 * act as users through the service and then look at the stored page or at the timeline's events.
 * Fetching happens after the sending call has returned, so finished cards are polled for, while
 * the state right after sending is read at once.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test } from "vitest";
import { idText } from "../core/ids";
import { startTestService, type TestService, type TestUser } from "../testing";
import { Scene, to } from "./test-scene";

let service: TestService;
let scene: Scene;
let anna: TestUser;

beforeEach(async () => {
  service = await startTestService();
  scene = new Scene(service);
  anna = await service.createUser({ name: "Anna", handle: "anna" });
});
afterEach(() => service.stop());

const pageOf = (id: Parameters<typeof idText>[0]) => service.engine.tables.webPages.get(idText(id));

test("a link gets its card later, in every chat where it was sent meanwhile", async () => {
  const [chat, other] = [scene.chat([anna]), scene.chat([anna])];
  service.webPage("https://example.org/a", { title: "Example", siteName: "Ex" });
  // The first address wins, and its trailing comma is taken off before it becomes a URL with a
  // scheme and a slash.
  const text = { text: "(see example: https://www.example.org, https://example.org/a)" };
  const { timeline } = service.as(anna);
  const { message } = await timeline.sendMessage({ ...to(chat.timelineId), text });
  expect(pageOf(message?.webPageId)).toMatchObject({
    url: "https://www.example.org/",
    displayUrl: "example.org",
    pending: true,
  });
  const msgId = message?.msgId ?? 0n;
  // The edit puts another address first, so the message gets a new page in place of the www one,
  // and the forwarded copy carries the new link.
  const changed = { text: "https://example.org/a" };
  await timeline.editMessage({ timelineId: chat.timelineId, msgId, text: changed });
  const forward = { ...to(other.timelineId), fromTimelineId: chat.timelineId, msgIds: [msgId] };
  await timeline.forwardMessages(forward);

  for (const { timelineId } of [chat, other]) {
    const cards = () =>
      scene
        .timelineEvents(timelineId)
        .flatMap((event) => (event.case === "webPageUpdated" ? (event.value.webPage ?? []) : []));
    await expect
      .poll(cards)
      .toContainEqual(
        expect.objectContaining({ title: "Example", siteName: "Ex", pending: false }),
      );
  }
});

test("links of the app itself are left alone", async () => {
  const { timelineId } = scene.chat([anna]);
  // The last path is recognised by its hash, the others by their pathname. Such a page is stored
  // as not pending, so no fetch is queued and the title stays empty.
  for (const path of ["@anna", "+AbC-9", "call/x", "#/join/x"]) {
    const text = { text: service.url + path };
    const { message } = await service.as(anna).timeline.sendMessage({ ...to(timelineId), text });
    expect(pageOf(message?.webPageId)).toMatchObject({ pending: false, title: "" });
  }
});

test("a page of this machine is never asked for, by address or by name", async () => {
  let requests = 0;
  const inside = createServer((_, response) => {
    requests++;
    response.end("<title>Inside</title>");
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => inside.listen(0, "127.0.0.1", resolve));
  const { port } = inside.address() as AddressInfo;
  // This service is separate from the shared one, so afterEach doesn't stop it and the test does
  // so itself.
  const open = await startTestService({ previews: true });
  const opened = new Scene(open);
  const user = await open.createUser({ name: "Oleg", handle: "oleg" });
  const { timelineId } = opened.chat([user]);
  for (const host of ["127.0.0.1", "localhost", "2130706433", "[::ffff:127.0.0.1]"]) {
    // Counted before sending: the message's own event takes this index, and the card's event the
    // one after it.
    const seen = opened.timelineEvents(timelineId).length;
    await opened.say(user, timelineId, `http://${host}:${port}/`);
    await expect
      .poll(() => opened.timelineEvents(timelineId)[seen + 1])
      .toMatchObject({ case: "webPageUpdated", value: { webPage: { title: "", pending: false } } });
  }
  expect(requests).toBe(0);
  await open.stop();
  inside.close();
});
