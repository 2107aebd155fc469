// @vitest-environment happy-dom
import { create } from "@bufbuild/protobuf";
import { type User, UserRelationSchema } from "@proto/ulmera/v1/domain/user_pb";
import { PreviewLinkResponseSchema } from "@proto/ulmera/v1/rpc/invite_pb";
import { ResolveHandleResponseSchema } from "@proto/ulmera/v1/rpc/user_pb";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clientAtom } from "@/client/current-client";
import { userPeek } from "@/shell/navigation/peeks";
import { joinCallByLink } from "@/shell/requests/calls";
import { makeChat, makeUser, TestClient } from "@/shell/testing/test-client";
import { TooltipProvider } from "@/ui/controls/Tooltip";
import { JoinByLinkScreen } from "./JoinByLinkScreen";

let client: TestClient;
const onDone = vi.fn();
const hikes = makeChat({ title: "Hikes", handle: "hikes" });

// Each test starts with the empty screen already rendered. The timers are faked before that, so
// the pause after typing is under the test's control.
beforeEach(() => {
  vi.useFakeTimers();
  client = new TestClient();
  onDone.mockReset();
  render(<JoinByLinkScreen onDone={onDone} />, { wrapper: TooltipProvider });
});
afterEach(() => {
  cleanup();
  clientAtom.set(null);
  vi.useRealTimers();
});

/**
 * The default pause is as long as the one in useLinkPreview, so the lookup has begun when this
 * returns. Advancing asynchronously also lets the mocked answer arrive.
 */
async function type(value: string, pauseMs = 350) {
  fireEvent.change(screen.getByRole("textbox"), { target: { value } });
  await act(() => vi.advanceTimersByTimeAsync(pauseMs));
}
/**
 * The async callback makes `act` wait for promises too, such as the handle lookup behind "Open".
 */
const press = (name: string) => act(async () => fireEvent.click(screen.getByText(name)));
const shown = () => document.body.textContent;

test("whoever comes to it writes at once", () => {
  expect(document.activeElement).toBe(screen.getByRole("textbox"));
});

test("only what still stands in the field is looked up", async () => {
  // One millisecond short of the 350 ms pause: the spinner is there already, but no request has
  // gone out. Emptying the field then drops the timer.
  await type("+early", 349);
  expect(shown()).toContain("Checking the link…");
  await type("");
  expect(shown()).not.toContain("Checking the link…");
  expect(client.invites.previewLink).not.toHaveBeenCalled();
  // An answer with no kind set, which counts as nothing found.
  client.invites.previewLink.mockResolvedValue(create(PreviewLinkResponseSchema));
  // A secret is taken without the leading plus as well.
  await type("bareSecret");
  expect(client.invites.previewLink.mock.calls).toEqual([["bareSecret"]]);
  expect(shown()).toContain("Nothing found for this link or address");
});

// Fields left out of a relation are false in protobuf. The empty one therefore means neither
// blocked by the user nor open to messages, the one case that disables the button.
test.each([
  ["opened", { canDm: true }, false],
  ["opened, since the user's own block can end there", { blockedByMe: true }, false],
  ["not opened by those whom they don't let write", {}, true],
])("a person is %s", async (_, relation, isClosed) => {
  const boris: User = makeUser({ displayName: "Boris", handle: "boris_k" });
  const owner = { case: "user", value: boris } as const;
  client.users.resolveHandle.mockResolvedValue(
    create(ResolveHandleResponseSchema, { owner, relation: create(UserRelationSchema, relation) }),
  );
  await type("@boris_k");
  expect(screen.getByRole("button", { name: "Open" })).toHaveProperty("disabled", isClosed);
  expect(shown()?.includes("This person limited who can message them")).toBe(isClosed);
  // A disabled button has nothing more to show.
  if (isClosed) return;
  await press("Open");
  expect([userPeek.get()?.user, onDone.mock.calls.length]).toEqual([boris, 1]);
});

test("an invitation shows its chat, and one to a call the way into it", async () => {
  // The name of the count depends on the kind: `participantsCount` for a chat,
  // `participantsInCall` for a call.
  const answer = (kind: "chat" | "call", count: object) =>
    create(PreviewLinkResponseSchema, { kind: { case: kind, value: { chat: hikes, ...count } } });
  client.invites.previewLink.mockResolvedValueOnce(answer("chat", { participantsCount: 3 }));
  await type("+chat");
  expect(shown()).toContain("@hikes · 3 members");
  client.invites.previewLink.mockResolvedValueOnce(answer("call", { participantsInCall: 2 }));
  await type("+call");
  expect(shown()).toContain("2 in call");
  // Nobody has taken joinCallByLink yet, so the card shows the call without a button.
  expect(screen.queryByText("Join call")).toBeNull();
  const joined: string[] = [];
  // Stands in for the part that joins calls, and reports success within the request itself.
  const stop = joinCallByLink.take(({ secret, done }) => {
    joined.push(secret);
    done();
  });
  // Lets React render the button that appears now that the request is taken.
  await act(async () => {});
  await press("Join call");
  stop();
  // The secret arrives without the plus that was typed before it.
  expect([joined, onDone.mock.calls.length]).toEqual([["call"], 1]);
});
