import { create } from "@bufbuild/protobuf";
import { type Chat, ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { FormattedTextSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { uuidToString } from "@/schema/ids";
import { WSRPC_SUBPROTOCOL } from "@/wire/frames";
import { TabRole } from "@/wire/phases";
import { startTestService, type TestService, type TestUser } from "../../../service/testing";
import { FakeLocks } from "../tabs/testing/fake-locks";
import { createHeadlessClient, type HeadlessClient } from "./headless-client";

let service: TestService;
let anna: TestUser;
let timelineId: string;
let locks: FakeLocks;
let tabs: HeadlessClient[];
beforeEach(async () => {
  service = await startTestService();
  anna = await service.createUser({ name: "Anna", handle: "anna" });
  const group = { kind: ChatKind.GROUP, title: "Hikes", handle: "weekend_hikes" };
  const { timelineId: id } = (await service.as(anna).chat.createChat(group)).chat as Chat;
  timelineId = uuidToString(id) as string;
  locks = new FakeLocks();
  tabs = [];
});
afterEach(async () => {
  for (const tab of tabs) await tab.stop();
  await service.stop();
});

async function openTab(): Promise<HeadlessClient> {
  const tabId = `tab ${tabs.length}`;
  const tab = createHeadlessClient({
    url: `${service.url.replace("http", "ws")}ws`,
    auth: { getToken: () => service.tokenOf(anna) },
    createSocket: (url) => new WebSocket(url, WSRPC_SUBPROTOCOL),
    offlineCache: { selfId: anna.id, keys: { getRawKey: async () => new Uint8Array(32) } },
    multitab: { namespace: anna.id, coordinator: { tabId, locks: locks.of(tabId) } },
  });
  tabs.push(tab);
  await tab.start();
  return tab;
}

const say = (tab: HeadlessClient, text: string) =>
  tab.timeline.send({ target: { timelineId }, text: create(FormattedTextSchema, { text }) });
const textsIn = ({ stores }: HeadlessClient) =>
  stores.windows.get(timelineId)?.messages.flatMap(({ text }) => text?.text || []);

test("all tabs show and send the same, and one follows the service", async () => {
  const first = await openTab();
  await first.timeline.open(timelineId);
  const second = await openTab();
  const third = await openTab();
  expect(tabs.map(({ role }) => role)).toEqual([TabRole.Master, TabRole.Slave, TabRole.Slave]);
  await say(third, "from the third");
  await say(first, "from the first");
  await vi.waitFor(() => {
    for (const tab of tabs) expect(textsIn(tab)).toEqual(["from the third", "from the first"]);
  });
  console.log(second.stores.connection.get());
});
