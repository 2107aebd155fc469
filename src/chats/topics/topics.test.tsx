// @vitest-environment happy-dom
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString } from "@/schema/ids";
import { administerChat } from "@/shell/requests/chats";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { CreateTopicDialog } from "./CreateTopicDialog";
import { topicMenu } from "./topic-menu";

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  cleanup();
  clientAtom.set(null);
});

test("who manages topics may set and delete them, everybody may pin them", async () => {
  const ownerUserId = uuidFromString(client.selfId);
  // Makes a new forum with one topic and returns that topic's menu without its separators. The
  // confirm passed in says yes at once.
  const menuIn = (forum: object) => {
    const parentChatId = uuidFromString(client.addChat({ kind: ChatKind.FORUM, ...forum }));
    const topicId = client.addChat({ kind: ChatKind.TOPIC, parentChatId, title: "Tools" });
    const { items = [] } = topicMenu(topicId, async () => true) ?? {};
    return items.flatMap((item) => (item.kind === "action" ? item : []));
  };
  const labels = (forum: object) => menuIn(forum).map(({ label }) => label);
  expect(labels({})).toEqual(["Pin"]);
  const stop = administerChat.take(() => {});
  expect(labels({ ownerUserId })).toEqual(["Settings", "Pin", "Delete topic"]);
  stop();
  // With the taker gone Settings is missing, but the deletion is still the last item. It runs
  // after an awaited confirm, hence the wait below.
  menuIn({ ownerUserId }).at(-1)?.onSelect();
  await vi.waitFor(() => expect(client.chats.delete).toHaveBeenCalledTimes(1));
});

test("a topic gets its name in one line and the colour that was chosen, if any", async () => {
  const onOpenChange = vi.fn();
  const show = () =>
    render(<CreateTopicDialog forumId="forum" open onOpenChange={onOpenChange} />, {
      wrapper: TooltipProvider,
    });
  const submit = () => act(async () => fireEvent.click(screen.getByText("Create")));
  show();
  await submit();
  expect(screen.getByText("Enter a topic name")).toBeTruthy();
  const field = screen.getByRole("textbox");
  fireEvent.change(field, { target: { value: "  Lantern \t  parts " } });
  client.chats.createTopic.mockRejectedValueOnce(new Error("line lost"));
  await submit();
  // A failed creation neither closes the dialog nor touches the text as typed, so the next submit
  // can try again with it.
  expect([onOpenChange.mock.calls.length, (field as HTMLInputElement).value]).toEqual([
    0,
    "  Lantern \t  parts ",
  ]);
  await submit();
  fireEvent.click(screen.getByLabelText("#6fb9f0"));
  await submit();
  // The empty submit made no call. The name is trimmed and its inner run of blanks becomes one
  // space. Without a choice the colour is undefined; #6fb9f0 goes as a number, 111 × 65536 + 185 ×
  // 256 + 240 = 7322096.
  expect(client.chats.createTopic.mock.calls).toEqual([
    ["forum", "Lantern parts", undefined, null],
    ["forum", "Lantern parts", undefined, null],
    ["forum", "Lantern parts", 7322096, null],
  ]);
  // Four submits, two closings: the empty one and the failed one leave the dialog open.
  expect(onOpenChange.mock.calls).toEqual([[false], [false]]);
});
