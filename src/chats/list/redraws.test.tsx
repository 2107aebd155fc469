// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { MessageSchema } from "@proto/ulmera/v1/domain/timeline_pb";
import { act, cleanup, render } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString, uuidToString } from "@/schema/ids";
import { navigationState, startOfNavigation } from "@/shell/navigation/navigation-state";
import { selectChat } from "@/shell/navigation/select-chat";
import { idOf, makeUser, TestClient } from "@/shell/testing/test-client";
import { ConfirmProvider } from "@/ui/overlays/ConfirmProvider";
import { ChatListView } from "./ChatListView";

const drawn = vi.hoisted(() => ({ rows: 0 }));
vi.mock("./ChatRowContent", async (load) => {
  const { ChatRowContent } = await load<typeof import("./ChatRowContent")>();
  const Counted: typeof ChatRowContent = (props) => {
    drawn.rows++;
    return ChatRowContent(props);
  };
  return { ChatRowContent: Counted };
});

const count = 300;

let client: TestClient;
const people = Array.from({ length: count }, (_, index) =>
  makeUser({ displayName: `Person ${index}` }),
);

beforeEach(() => {
  client = new TestClient();
  for (const user of people) {
    client.stores.users.setKey(idOf(user), user);
    const sides = { dmUserAId: uuidFromString(client.selfId), dmUserBId: user.id };
    client.addChat({ kind: ChatKind.DIRECT, ...sides });
  }
  // All of them are in view.
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(count * 100);
  vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(72);
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  navigationState.set(startOfNavigation);
  clientAtom.set(null);
});

test("what happens draws the rows that it concerns, and no others", async () => {
  render(<ChatListView folderId={null} isMinimized={false} />, { wrapper: ConfirmProvider });
  expect(drawn.rows).toBe(count);
  const redraws = async (change: () => void) => {
    drawn.rows = 0;
    await act(async () => {
      change();
      await new Promise((resolve) => setTimeout(resolve, 5));
    });
    return drawn.rows;
  };
  const [first, second] = [...client.stores.chats.entries()];
  const [partner] = people;
  if (!first || !second || !partner) throw new Error("nobody is there");
  expect(await redraws(() => selectChat(second[0]))).toBe(1);
  const stranger = makeUser({ displayName: "Stranger" });
  expect(await redraws(() => client.stores.users.setKey(idOf(stranger), stranger))).toBe(0);
  const renamed = { ...partner, displayName: "Anna" };
  expect(await redraws(() => client.stores.users.setKey(idOf(partner), renamed))).toBe(1);
  expect(await redraws(() => selectChat(first[0]))).toBe(2);
  const message = create(MessageSchema, { msgId: 1n, createdAtMs: BigInt(Date.now()) });
  const timelineId = uuidToString(second[1].timelineId) ?? "";
  expect(await redraws(() => client.stores.lastMessages.setKey(timelineId, message))).toBe(1);
});

test("the people in view are asked for, so that their dots show", async () => {
  render(<ChatListView folderId={null} isMinimized={false} />, { wrapper: ConfirmProvider });
  const ids = people.map(idOf).toSorted();
  await vi.waitFor(() =>
    expect(client.presence.setInterest).toHaveBeenLastCalledWith(expect.any(String), ids),
  );
});
