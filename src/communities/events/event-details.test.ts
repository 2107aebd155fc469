/*
 * Checks where the link to an event that can't be found leads. It goes through `openRouteTarget`,
 * so the offers in `brings` have to be made before each test for the request to be taken.
 */
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { beforeEach, expect, test } from "vitest";
import { randomUuid } from "@/schema/ids";
import { openRouteTarget } from "@/shell/links/route-target";
import { rightPanel } from "@/shell/navigation/right-panel";
import { selectChat } from "@/shell/navigation/select-chat";
import { TestClient } from "@/shell/testing/test-client";
import { brings } from "./brings";
import { eventDetailsTarget } from "./event-details";

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
  for (const offer of brings.offers ?? []) offer();
});

test("an event that is gone leads to the others of its own chat, never to another chat's", async () => {
  const [forumId, chatId] = [client.addChat({ kind: ChatKind.FORUM }), client.addChat({})];
  selectChat(chatId);
  const eventId = randomUuid();
  const open = async (ofChat: string) => {
    await openRouteTarget({ kind: "event", chatId: ofChat, eventId });
    // The offer drops its promise, so awaiting the route isn't enough: a timer lets the pending
    // steps finish first.
    await new Promise((resolve) => setTimeout(resolve));
    expect(eventDetailsTarget.get()).toBeNull();
    return rightPanel.get();
  };
  // The forum isn't the selected chat, so the details close and no panel opens.
  expect(await open(forumId)).toBeNull();
  expect(client.events.listChatEvents).toHaveBeenLastCalledWith(forumId);
  expect(await open(chatId)).toMatchObject({ chatId, tab: "events" });
});
