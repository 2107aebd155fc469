// @vitest-environment happy-dom
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString } from "@/schema/ids";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { agendaManageableChatIds } from "./agenda";
import { useEventChatOptions } from "./use-event-chats";

// Both atoms outlive a test, so they are emptied here. The hook is unmounted first, so that it
// doesn't run again on the emptied values.
afterEach(() => {
  cleanup();
  agendaManageableChatIds.set(null);
  clientAtom.set(null);
});

// Of the five chats in the manageable set two remain: the forum, the saved messages and the direct
// chat with a deleted user drop out.
test("meetings are planned where somebody would come", () => {
  const client = new TestClient();
  const dmUserAId = uuidFromString(client.selfId);
  const [kira, gone] = [makeUser({ displayName: "Kira" }), makeUser({ deleted: true })];
  for (const user of [kira, gone]) client.stores.users.setKey(idOf(user), user);
  const forumId = client.addChat({ kind: ChatKind.FORUM, title: "Workshop" });
  const parentChatId = uuidFromString(forumId);
  const chats = [
    client.addChat({ kind: ChatKind.DIRECT, dmUserAId, dmUserBId: kira.id }),
    client.addChat({ kind: ChatKind.DIRECT, dmUserAId, dmUserBId: gone.id }),
    client.addChat({ kind: ChatKind.TOPIC, title: "Routes", parentChatId }),
    client.addChat({ kind: ChatKind.SAVED }),
  ];
  // Its id is not kept, so it is in the store but missing from the manageable set below.
  client.addChat({ kind: ChatKind.GROUP, title: "Of others" });
  agendaManageableChatIds.set(new Set([forumId, ...chats]));
  const { result } = renderHook(useEventChatOptions);
  // The order counts too: it is that of the chats in the store. The forum is no option itself, yet
  // its title leads the label of its topic.
  expect(result.current.map(({ label }) => label)).toEqual(["Kira", "Workshop › Routes"]);
});
