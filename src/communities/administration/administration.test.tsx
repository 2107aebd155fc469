// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { ChatKind } from "@proto/ulmera/v1/domain/chat_pb";
import { ContentKind } from "@proto/ulmera/v1/domain/timeline_pb";
import { CheckHandleResponseSchema, HandleAvailability } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { uuidFromString } from "@/schema/ids";
import { TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { PeerGeneralPage } from "./general/PeerGeneralPage";
import {
  allowForwards,
  allowKind,
  type ContentPolicy,
  PolicySender,
} from "./policies/content-policy";

let client: TestClient;
beforeEach(() => {
  client = new TestClient();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  clientAtom.set(null);
});

/** Opens the first page of a group of the user's own. */
function showGeneral(fields: object = {}) {
  const ownerUserId = uuidFromString(client.selfId);
  const chatId = client.addChat({ kind: ChatKind.GROUP, title: "Hikes", ownerUserId, ...fields });
  render(<PeerGeneralPage chatId={chatId} />, { wrapper: TooltipProvider });
  const change = (changed: object) =>
    act(() => {
      const chat = client.stores.chats.get(chatId);
      if (chat) client.stores.chats.setKey(chatId, { ...chat, ...changed });
    });
  return { chatId, change };
}

const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
const write = (name: string, value: string) => {
  fireEvent.focus(field(name));
  fireEvent.change(field(name), { target: { value } });
};
const leave = (name: string) => act(async () => fireEvent.blur(field(name)));

test("a field keeps what is being typed while another one is stored", async () => {
  const { chatId, change } = showGeneral();
  write("Title", "  Long hikes ");
  await leave("Title");
  write("Description", "Every Sun");
  change({ title: "Long hikes" });
  expect([field("Title").value, field("Description").value]).toEqual(["Long hikes", "Every Sun"]);
  write("Title", " ");
  await leave("Title");
  expect(field("Title").value).toBe("Long hikes");
  expect(client.chats.update.mock.calls).toEqual([[chatId, { title: "Long hikes" }]]);
});

test("whoever only looks at a field doesn't undo what others wrote meanwhile", async () => {
  const { change } = showGeneral();
  fireEvent.focus(field("Title"));
  change({ title: "Walks" });
  await leave("Title");
  expect(field("Title").value).toBe("Walks");
  expect(client.chats.update).not.toHaveBeenCalled();
});

test("an address waits for its verdict, but not once somebody types on", async () => {
  vi.useFakeTimers();
  const { chatId } = showGeneral({ handle: "hikes" });
  client.users.checkHandle.mockResolvedValue(
    create(CheckHandleResponseSchema, { verdict: HandleAvailability.AVAILABLE }),
  );
  const pause = () => act(() => vi.advanceTimersByTimeAsync(500));
  const name = "Public address";
  write(name, "@long");
  await leave(name);
  fireEvent.focus(field(name));
  await pause();
  expect(client.chats.update).not.toHaveBeenCalled();
  write(name, "long_hikes");
  await leave(name);
  await pause();
  expect(client.chats.update.mock.calls).toEqual([[chatId, { handle: "long_hikes" }]]);
});

test("a second change of the policy builds on the first, unless that one failed", async () => {
  const { PHOTO, POLL } = ContentKind;
  const stored: ContentPolicy = { forbidden: [PHOTO, POLL], forbidForwardsOut: false };
  const send = vi.fn(async (_policy: ContentPolicy) => {});
  const sender = new PolicySender(() => stored, send);
  await Promise.all([sender.change(allowKind(PHOTO, true)), sender.change(allowForwards(false))]);
  send.mockRejectedValueOnce(new Error("line lost"));
  await expect(sender.change(allowKind(POLL, true))).rejects.toThrow("line lost");
  await sender.change(allowForwards(false));
  expect(send.mock.calls.map(([policy]) => policy)).toEqual([
    { forbidden: [POLL], forbidForwardsOut: false },
    { forbidden: [POLL], forbidForwardsOut: true },
    { forbidden: [], forbidForwardsOut: true },
    { forbidden: [PHOTO, POLL], forbidForwardsOut: true },
  ]);
});
